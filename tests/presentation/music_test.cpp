/*
 * Checks which music track plays, how loud it is and where in the track it stands while the game
 * runs. The tests write the causes straight into shared objects, such as the combo, the page, the
 * boss fight or the menu status, then run frames and read the active emitter. Begin has to come
 * first in the tests with a game, because the music manager is reached through the current game
 * master. Two rules, the reading of markers and the choice of intensity, are tested without a
 * game.
 */
#include "combat/combo_system.h"
#include "core/game_master.h"
#include "core/run/run_life_cycle.h"
#include "core/start/build_version.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/engine.h"
#include "game_bench.h"
#include "hero/platformer_character_2d.h"
#include "presentation/sound/ambient_player.h"
#include "presentation/sound/music_manager.h"
#include "world/world.h"

#include <gtest/gtest.h>

namespace {
class MusicTest : public testing::Test {
protected:
    void Begin(const char* room = "W01_PracticeRoom_Pit") {
        game.Restart(room);
        game.Frames(5);
    }
    static MusicManager& Music() { return *GameMaster::gm->musicManager; }
    // Looked up anew at each call, because a change of track also changes the active emitter. A
    // reference kept over several frames could mean the former track.
    static SoundInstance& Track() { return *Music().GetActiveMusicEmitter()->EventInstance(); }
    // Cuts off as many characters as the prefix has, so "event:/Music/Jungle/Calm" becomes
    // "Jungle/Calm".
    static std::string TrackName() { return Track().Event().name.substr(std::strlen("event:/Music/")); }
    void HoldCombo(int combo, float seconds) {
        // Combo and hold are set again before each frame, so that the combo keeps its value for
        // the whole time.
        for (int frame = 0; frame < Round(seconds / GameBench::kFrame); ++frame) {
            ComboSystem& combos = *SessionData::FindInstance()->player->comboSystem;
            combos.actualCombo = combo;
            ComboSystem::Hold(ComboHold::Trap);
            game.Frames(1);
        }
    }

    GameBench game;
};

TEST(MusicRules, MarkersAreTimeSpans) {
    // One marker per line, given in seconds afterwards. "0:02" is hours and minutes, thus 120;
    // "1.01:00:00" is a day and an hour, thus 90000; a bare "2" is two days. The comma separates
    // fractions only after seconds, so "1,5" is dropped, as are empty lines, words, 61 minutes and
    // trailing text. A carriage return does no harm.
    MusicManager::ClipInfo clip{.entryMarkersText =
                                    "0:01:23,5\n\nsoon\n0:02\n0:61:00\n1.01:00:00\r\n2\n1,5\n0:00:01 x"};
    clip.ProcessMarkersText();
    EXPECT_EQ(clip.entryMarkers, (std::vector<double>{83.5, 120, 90000, 172800}));
}

TEST(MusicRules, APlayerOfLongCombosNeedsALongerOne) {
    // Each entry is combo, best combo and expected intensity. The first step needs 5 hits without
    // a best, 7 with a best of 39 and 10 with one of 100. The second step comes at 30 even with a
    // best of 100.
    for (const auto [combo, best, intensity] :
         {std::array{4, 0, 0}, {5, 0, 1}, {6, 39, 0}, {7, 39, 1}, {9, 100, 0}, {10, 100, 1}, {29, 0, 1}, {30, 100, 2}})
        EXPECT_EQ(MusicManager::IntensityOf(combo, best), intensity) << combo << " with a best of " << best;
}

TEST_F(MusicTest, EveryTrackIsThereAndThoseOfASetAreAligned) {
    Begin();
    for (size_t book = 0; book < 4; ++book) {
        // The tracks of this list fade into one another at the same position, so their lengths
        // have to agree.
        const auto& ink = Music().allClips.at(book).list.at(0).list;
        for (const MusicManager::ClipInfo& clip : ink)
            EXPECT_NEAR(clip.eventDescription->lengths.at(0), ink[0].eventDescription->lengths.at(0), 0.005)
                << clip.Event;
        // These need no common length, they only have to be there. Entry 4 of the clips is the
        // list that the rhythm mode plays from.
        for (const MusicManager::ClipInfo& clip :
             {Music().allClips[book].list.at(1).list.at(0), Music().bossFightClips.at(book),
              Music().mainBossFightClips.at(book), Music().allClips.at(4).list.at(0).list.at(book)})
            EXPECT_FALSE(clip.eventDescription->lengths.empty()) << clip.Event;
    }
}

TEST_F(MusicTest, EachBookHasItsTuneAsLoudAsThePlayerWants) {
    for (const auto& [room, name] : {std::pair{"W01_PracticeRoom_Fight", "Jungle/Calm"},
                                     {"W02_PracticeRoom_Fight", "Factory/Calm"},
                                     {"W03_PracticeRoom_Fight", "Hive/Calm"}}) {
        Begin(room);
        EXPECT_EQ(TrackName(), name);
        EXPECT_GT(Track().volume, 0);
        // The old volume is put back afterwards, so that the next room is not judged with muted
        // music.
        const float usual = std::exchange(Music().userMusicVolume, 0.f);
        game.Frames(1);
        EXPECT_EQ(Track().volume, 0);
        Music().userMusicVolume = usual;
    }
}

TEST_F(MusicTest, ASmallComboSwellsTheCalmTrackAndALongerOneFadesOverAtTheSamePlace) {
    Begin();
    const float calm = Track().volume;
    HoldCombo(2, 0.1f);
    EXPECT_FLOAT_EQ(Track().volume, 2 * calm);
    HoldCombo(0, 2.1f);
    EXPECT_FLOAT_EQ(Track().volume, calm);

    // The position is in milliseconds, the zone in seconds: 20000 lies within 19 to 20.5. After
    // 0.3 seconds the track is at 20.3 and may not change yet.
    Track().SetPosition(20000);
    Music().allClips[0].list[0].list[1].crossFadeExclusionZones = {19, 20.5};
    HoldCombo(5, 0.3f);
    EXPECT_EQ(TrackName(), "Jungle/Calm");
    // Now the track stands at 21 seconds, half a second past the zone. The new one has taken over
    // the position and is halfway through its fade, hence half the volume.
    HoldCombo(5, 0.7f);
    EXPECT_EQ(TrackName(), "Jungle/Combo");
    EXPECT_NEAR(Track().Position(), 21000, 100);
    EXPECT_NEAR(Track().volume, calm / 2, calm / 10);
    HoldCombo(30, 2);
    EXPECT_EQ(TrackName(), "Jungle/Frenzy");
    Music().isMrScrivo = true;
    HoldCombo(30, 0.1f);
    EXPECT_EQ(TrackName(), "Jungle/Sketch");
}

TEST_F(MusicTest, TheNextRunBeginsCalmAlsoAfterOneThatWasLeftInACombo) {
    Begin();
    const float calm = Track().volume;
    // A combo of 4 stays on the calm track but makes it louder, and that must not reach the next
    // run.
    HoldCombo(4, 0.1f);
    GameplayTools::EndRun(GameplayTools::RunEnd::GivenUp);
    Begin();
    EXPECT_FLOAT_EQ(Track().volume, calm);
}

TEST_F(MusicTest, TheRhythmModeHasATrackForEachPageAndKeepsTheLastOneBeyondThem) {
    Begin();
    GameData::FindInstance()->gameMode = GameData::GameMode::RhythmBased;
    // Page index 4 has no track of its own and stays with the last, index 3.
    for (const auto& [page, track] : {std::pair{0, 0u}, {2, 2u}, {4, 3u}}) {
        World::FindInstance()->worldSubIndex = page;
        game.Seconds(1.1f);
        EXPECT_EQ(Track().Event().name, Music().allClips.at(4).list.at(0).list.at(track).Event);
    }
}

TEST_F(MusicTest, ABossBringsHisMusicAndTakesItWithHim) {
    Begin();
    for (const auto& [page, name] : {std::pair{1, "Jungle/Boss"}, {3, "Jungle/MainBoss"}}) {
        World::FindInstance()->worldSubIndex = page;
        // The status alone starts and ends the boss music; the page decides between the boss and
        // the main boss.
        Music().bossFightStatus = MusicManager::BossFightStatus::Stage1;
        game.Frames(2);
        EXPECT_EQ(TrackName(), name);
        Music().bossFightStatus = MusicManager::BossFightStatus::Stage3;
        game.Frames(2);
        EXPECT_EQ(TrackName(), "Jungle/Calm");
    }
    Music().menuStatus = MusicManager::MenuStatus::Active;
    game.Frames(1);
    EXPECT_EQ(TrackName(), "Menu");
}

TEST_F(MusicTest, AMenuThatLoadsInTheBackgroundIsSilent) {
    Begin();
    const Ref<SceneObject> former = GameMaster::gm->Object();
    Engine::SetFocus(false);
    GameData::DestroyEverythingAndLoadMainMenu();
    // The reference to the former master turns false once that object is destroyed, so this waits
    // for a new master and not for the old one.
    EXPECT_TRUE(game.Until([&] { return GameMaster::gm && !former; }, 20));
    game.Seconds(1);
    EXPECT_EQ(TrackName(), "Menu");
    EXPECT_EQ(Track().volume, 0);
    EXPECT_EQ(SoundEventEmitter::userSoundVolume, 0);
    Engine::SetFocus(true);
    game.Frames(1);
    EXPECT_GT(Track().volume, 0);
}

TEST_F(MusicTest, ATrailerIsRecordedWithoutMusicAndAmbience) {
    Begin();
    GameData::FindInstance()->BuildVersion()->isTrailerWithUIBuild = true;
    game.Frames(2);
    EXPECT_EQ(Track().volume, 0);
    EXPECT_FALSE(GameMaster::gm->ambientPlayer->currentlyPlayedEmitter);
}
}
