/*
 * Checks how TimeManager sets the global time scale and the physics step. The tests set its
 * modifiers, let frames pass and read the result from Time, since most changes show only once a
 * frame has run. SetUp puts it on one object with the GameMaster, whose speed value also enters
 * the scale.
 */
#include "core/time_manager.h"

#include "core/game_master.h"
#include "engine/scenes/scene.h"
#include "engine/time.h"
#include "game_bench.h"

#include <gtest/gtest.h>

namespace {
class TimeManagerTest : public testing::Test {
protected:
    GameBench game{GameBench::Tables};
    Ref<TimeManager> time;

    void SetUp() override {
        Ref<SceneObject> object = SceneObject::Make("GameMaster");
        time = object->AddComponent<TimeManager>();
        GameMaster::gm = object->AddComponent<GameMaster>();
        game.Frames(2);
    }
};

TEST_F(TimeManagerTest, ThePhysicsStepFollowsTheFrame) {
    struct Case {
        float frame, step;
    };
    // The longest and the shortest frame run into the bounds: 0.06 gives 0.025, and 0.002 is
    // raised to 0.005.
    for (Case c : {Case{0.04f, 0.02f}, {0.06f, 0.025f}, {0.01f, 0.01f}, {0.002f, 0.005f}}) {
        Engine::Frame(c.frame);
        EXPECT_FLOAT_EQ(Time::FixedDelta(), c.step) << "after a frame of " << c.frame;
    }
}

TEST_F(TimeManagerTest, TheStrongestSlowDownWinsAndIsEased) {
    time->SetDamageTime(0.3f, 10);
    game.Seconds(0.05f);
    EXPECT_GT(Time::Scale(), 0.4f); // 10 a second, from 1
    // At that speed the scale would be far below 0.3 by now, so it has to stop at its target.
    game.Seconds(0.15f);
    EXPECT_FLOAT_EQ(Time::Scale(), 0.3f);

    time->ResetTime();
    game.Frames(1);
    EXPECT_FLOAT_EQ(Time::Scale(), 1);
    time->SetDamageTime(0.5f, 0.15f);
    time->SetBossKillTime(0.4f, 0.5f); // at once
    game.Frames(1);
    // The lower of the two scales counts. They are not multiplied, which would give 0.2.
    EXPECT_NEAR(Time::Scale(), 0.4f, 0.02f);
    game.Seconds(4);
    EXPECT_FLOAT_EQ(Time::Scale(), 1);
}

TEST_F(TimeManagerTest, EasyModeIsSlowerThroughout) {
    GameMaster::gm->globalTimeSpeedValue = 0.2f;
    game.Seconds(1);
    // The value is taken off the normal speed: 1 - 0.2.
    EXPECT_FLOAT_EQ(Time::Scale(), 0.8f);
}

TEST_F(TimeManagerTest, EveryWriterOfTheScaleHasItsPlace) {
    time->specialModeModifier = 0.5f; // counts in the frame, so it stays after the physics step's own writing
    game.Frames(1);
    EXPECT_FLOAT_EQ(Time::Scale(), 0.5f);
    time->miniPauseTimeModifier = 0.0001f;
    game.Frames(1);
    EXPECT_LT(Time::Scale(), 0.001f);
    time->miniPauseTimeModifier = 1;
    game.Frames(2);
    EXPECT_FLOAT_EQ(Time::Scale(), 0.5f);

    time->EnterLevel();
    // Acts at once, without a frame, and on top of the mode's own 0.5, of which it leaves a
    // hundredth.
    EXPECT_FLOAT_EQ(Time::Scale(), 0.005f);
    game.Frames(1);
    EXPECT_LT(Time::Scale(), 0.01f); // the first frame of a room nearly stands still
    game.Frames(1);
    EXPECT_FLOAT_EQ(Time::Scale(), 0.5f);
}
}
