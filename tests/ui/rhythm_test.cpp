/*
 * Runs the game in its rhythm mode and compares speed, volume and sound with the beat of the
 * music. The fixture starts a run, switches the mode on and lets 1.2 seconds pass before each
 * test. Most tests then change a position, a slider or the mode, and read what the game made of it
 * after an update or some frames.
 */
#include "core/game_master.h"
#include "core/settings/game_options.h"
#include "core/time_manager.h"
#include "engine/audio/sound_event_emitter.h"
#include "presentation/sound/music_manager.h"
#include "presentation/sound/rhythm_based_time.h"
#include "run_tools.h"

#include <gtest/gtest.h>

#include <ranges>

namespace {
class RhythmTest : public testing::Test {
protected:
    GameBench game;

    void SetUp() override {
        game.StartRun();
        GameData::FindInstance()->gameMode = GameData::GameMode::RhythmBased;
        game.Seconds(1.2f);
    }
    static SoundInstance& Track() { return *GameMaster::gm->musicManager->GetActiveMusicEmitter()->EventInstance(); }
    static float Speed() { return GameMaster::gm->timeManager->specialModeModifier; }
};

TEST_F(RhythmTest, TheGameLeapsOnTheBeatAlsoAfterTheTrackHasLooped) {
    // A beat lasts 500 ms here. 5075 and 5425 both lie 75 / 500 = 0.15 beats from the nearest one,
    // so their speeds match. The step from 158500 back to 1000 is what a loop looks like to the
    // clock.
    constexpr std::pair<int, float> kSpeeds[] = {{5000, 2},     {5075, 1.65f},   {5150, 0.6f}, {5300, 0.6f},
                                                 {5425, 1.65f}, {158500, 2.00f}, {1000, 2}};
    for (const auto& [milliseconds, speed] : kSpeeds) {
        Track().SetPosition(milliseconds);
        GameMaster::gm->rhythmBasedTime->Update();
        EXPECT_NEAR(Speed(), speed, 0.02f) << milliseconds;
    }
    // The track lasts 160 seconds, so 400 ms remain, which is 24 frames at 60 a second. After all
    // 60 frames it is 600 ms into the next round, within beat 1.
    Track().SetPosition(159600);
    std::vector<float> speeds;
    for (int frame = 0; frame < 60; ++frame) {
        game.Frames(1);
        speeds.push_back(Speed());
    }
    EXPECT_EQ(GameMaster::gm->rhythmBasedTime->currentBeat, 1);
    EXPECT_NEAR(speeds[24], 2, 0.05f) << "the tune begins anew";
    // Three frames before and after the loop the speed must be equally far below its peak.
    for (const int frame : {21, 27}) EXPECT_NEAR(speeds[size_t(frame)], 1.84f, 0.05f) << frame;
}

TEST_F(RhythmTest, LeavingTheModeRestoresBloodVolumeAndSpeed) {
    const float usualVolume = GameMaster::getExpSoundVolume(GameOptions::FindInstance()->userSoundModifier);
    EXPECT_TRUE(GameOptions::noBloodMode);
    EXPECT_LT(SoundEventEmitter::userSoundVolume, usualVolume);
    GameData::FindInstance()->gameMode = GameData::GameMode::Normal;
    game.Frames(2);
    EXPECT_FALSE(GameOptions::noBloodMode);
    EXPECT_EQ(SoundEventEmitter::userSoundVolume, usualVolume);
    EXPECT_EQ(Speed(), 1);
}

TEST_F(RhythmTest, EffectsStayAsFarBelowTheMusicAtEveryVolume) {
    MusicManager& music = *GameMaster::gm->musicManager;
    // A reference, so that the lambda changes the setting itself; the frame it then plays lets the
    // volume follow.
    float& own = GameOptions::FindInstance()->userSoundModifier;
    const auto effects = [&](float musicSlider, float ownSlider) {
        music.userMusicVolume = musicSlider;
        own = ownSlider;
        game.Frames(1);
        return SoundEventEmitter::userSoundVolume;
    };
    const float distance = effects(1, 0.7f);
    EXPECT_FLOAT_EQ(distance, GameMaster::getExpSoundVolume(0.65f));
    for (const float slider : {0.7f, 0.3f, 0.1f})
        EXPECT_FLOAT_EQ(effects(slider, 0.7f), distance * GameMaster::getExpSoundVolume(slider)) << slider;
    EXPECT_FLOAT_EQ(effects(0, 0.7f), GameMaster::getExpSoundVolume(0.7f)) << "there is no music to be heard";
    EXPECT_EQ(effects(0.7f, 0), 0);
}

// The music must get louder where the clock says that a beat is, near the end of a track as at its start.
TEST_F(RhythmTest, TheTracksKeepTheClocksBeat) {
    constexpr std::pair<float, int> kSecondsAndTempos[] = {
        {160, 120}, {129.925f, 133}, {178.013f, 151}, {178.013f, 151}};
    for (int page = 0; page < 4; ++page) {
        const auto [seconds, tempo] = kSecondsAndTempos[page];
        RunTools::TheWorld().worldSubIndex = page;
        game.Seconds(1.2f);
        EXPECT_NEAR(Track().Event().lengths.at(0), seconds, 0.001f) << "the clock counts other beats on page " << page;
        // A slightly wrong tempo hardly shows after 10 seconds but adds up towards the end of the
        // track.
        for (const float from : {10.f, seconds - 10}) {
            Track().SetPosition(Round(from * 1000));
            constexpr int kSlices = 20; // of a beat
            std::array<double, kSlices> bass{};
            double low = 0;
            for (int frame = 0; frame < 240; ++frame) {
                const double start = Track().Position() / 1000.0;
                game.Frames(1);
                const std::vector<float>& samples = Sound::LastFrame();
                // The samples of two channels alternate, so this reads one channel, and i / 2 is
                // the number of the sample within it.
                for (size_t i = 0; i < samples.size(); i += 2) {
                    // A low-pass filter that leaves mostly the bass. Its state is kept across
                    // frames, or each frame would begin with a false jump.
                    low += (samples[i] - low) * 0.02;
                    // At 10.125 seconds and a tempo of 120 this is 20.25 beats, which falls into
                    // slice 5 of 20.
                    const double beats = (start + double(i / 2) / Sound::kRate) * tempo / 60;
                    bass[size_t(beats * kSlices) % kSlices] += low * low;
                }
            }
            const auto rise = [&](int slice) {
                // Adding kSlices - 1 instead of subtracting 1 lets slice 0 be compared with slice
                // 19.
                return bass[size_t(slice)] - bass[size_t(slice + kSlices - 1) % kSlices];
            };
            // Because of the projection, max returns the slice with the steepest rise and not the
            // rise itself. Slices 0 and 1 are the first tenth of a beat.
            EXPECT_LE(std::ranges::max(std::views::iota(0, kSlices), {}, rise), 1) << page << " at " << from;
        }
    }
}
}
