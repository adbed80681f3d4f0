/*
 * Checks background sounds in a running game: that one ambience gives way to another and stops in
 * the menu, and that a saw's sound is held during a pause. The tests look at the emitters' state
 * after letting enough frames pass for a change to take effect.
 */
#include "core/game_master.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/scenes/scene.h"
#include "game_bench.h"
#include "presentation/sound/ambient_player.h"

#include <gtest/gtest.h>

namespace {
TEST(AmbienceTest, EachRunHearsAnotherOneAndTheMenuNone) {
    GameBench game;
    game.Start("W01_PracticeRoom_Slopes");
    game.Frames(5);
    const Ref<AmbientPlayer> ambience = GameMaster::gm->ambientPlayer;
    const Ref<SoundEventEmitter> first = ambience->currentlyPlayedEmitter;
    ASSERT_TRUE(first && first->IsPlaying());
    AmbientPlayer::NextAmbient();
    game.Seconds(1.5f); // the first one fades
    EXPECT_FALSE(first->IsPlaying());
    // Both emitters are compared by identity, so a restart of the same one would not pass as a
    // change.
    EXPECT_NE(ambience->currentlyPlayedEmitter, first);
    EXPECT_TRUE(ambience->currentlyPlayedEmitter->IsPlaying());
    // Asking a second time leads back to the first emitter, so an ambience that has faded out must
    // be able to play again.
    AmbientPlayer::NextAmbient();
    game.Frames(2);
    EXPECT_EQ(ambience->currentlyPlayedEmitter, first);
    Scenes::Load("MainMenu");
    EXPECT_TRUE(game.Until([&] { return !ambience->currentlyPlayedEmitter; }, 3));
    EXPECT_TRUE(GameMaster::gm->guiCamera); // what lies over the picture is there for the next run, too
}

TEST(AmbienceTest, ASawIsQuietInAPause) {
    GameBench game;
    game.Start("W01_PracticeRoom_Saws");
    game.Frames(5);
    // The reference is to the sound instance that is already running, so the test shows that this
    // very sound is held and resumed, not replaced by a new one.
    const SoundInstance& run = *FindObject("Blade")->GetComponent<SoundEventEmitter>()->EventInstance();
    GameMaster::gm->Pause(GameMaster::gm->Object());
    game.Frames(2);
    EXPECT_TRUE(run.paused);
    GameMaster::gm->UnPause(GameMaster::gm->Object());
    game.Frames(2);
    EXPECT_FALSE(run.paused);
}
}
