/*
 * A self-playing hero fights through practice rooms, once to see that an interrupted fight can
 * still be won and once to measure its loudness. In both, the player acts before each frame is
 * advanced.
 */
#include "devtools/self_play/self_player.h"
#include "engine/audio/sound.h"
#include "engine/scenes/scene.h"
#include "engine/time.h"
#include "fight_test.h"

namespace {
TEST(FightRoomsTest, OneThatIsLeftInTheMiddleOfAFightCanBeWonLaterAtAnyFrameRate) {
    for (auto [name, framesPerSecond] : {std::pair{"W01_PracticeRoom_Fight", 144},
                                         {"W01_PracticeRoom_Arena", 30},
                                         {"W02_PracticeRoom_Fight", 60},
                                         {"W03_PracticeRoom_Fight", 30}}) {
        GameBench game;
        game.Start(name);
        game.Frames(5);
        SelfPlayer player({.staysInRoom = true});
        // Frames have a fixed length here, so the rate does not depend on the machine. It gives up
        // after 300 seconds of game time, which is 9000 frames at 30 a second.
        const auto playUntil = [&, frame = 1 / float(framesPerSecond)](const auto& isDone) {
            for (float time = 0; time < 300 && !isDone(); time += frame) {
                player.Play();
                Engine::Frame(frame);
            }
        };
        const SessionData& session = *SessionData::FindInstance();
        playUntil([&] { return session.heroStats.GetEnemiesKilles() >= 2; });

        const Vec3 place = session.player->Position();
        Scenes::Active().SetRootsActive(false);
        // The hero is held where he stood, so that he is still there when the room is switched on
        // again.
        for (int i = 0; i < 60; ++i) {
            game.Frames(1);
            session.player->ResetMovement();
            session.player->SetPosition(place);
        }
        Scenes::Active().SetRootsActive(true);
        playUntil([&] { return player.IsOver(); });
        EXPECT_TRUE(player.IsOver());
        EXPECT_EQ(player.Failure(), "");
        for (const auto& enemy : FindAll<DamageableObjectEnemy>()) EXPECT_TRUE(enemy->isDead) << name;
    }
}

TEST(FightRoomsTest, AtTheUsualSettingsAFightIsAsLoudAsOtherPrograms) {
    GameBench game;
    game.Start("W02_PracticeRoom_Fight");
    game.Frames(5);
    SelfPlayer player({.staysInRoom = true});
    double energy = 0, samples = 0;
    for (int frame = 0; frame < 900; ++frame) {
        player.Play();
        game.Frames(1);
        for (const float sample : Sound::LastFrame()) energy += sample * sample;
        samples += double(Sound::LastFrame().size());
    }
    // This is the mean square in decibels: a mean of 0.01 gives -20, and from -24 to -16 is
    // accepted.
    EXPECT_NEAR(10 * std::log10(energy / samples), -20, 4); // dBFS
}
}
