/*
 * Checks the arithmetic behind the hero's aim on fixed inputs, without a running game. The first
 * tests follow the choice of a target: how wide the cone is, which distances count, which shot
 * scores lowest and how far the aim may turn in one step. The AimPoseTest cases then turn an aim
 * into animation progress, an arm direction and a head rotation. The tests share no state, so
 * their order doesn't matter.
 */
#include "hero/aim_assist.h"
#include "hero/figure/animated_rotation.h"
#include "hero/figure/arm_rotation.h"
#include "hero/figure/head_rotation.h"

#include <gtest/gtest.h>

using namespace aim_assist;

namespace {
TEST(AimAssistTest, TheConeDependsOnTheSettingAndTheRoom) {
    struct Case {
        Mode mode;
        bool isStickIdle, hasBoss, isLockFresh;
        float degrees;
    };
    // An idle stick alone leaves Low at 10 degrees; it takes Full mode or a fresh lock to open the
    // whole circle. A boss widens the cone by 1.75, so 35 becomes 61.25.
    const Case cases[] = {
        {Mode::High, false, false, false, 35}, {Mode::Medium, false, false, false, 25},
        {Mode::Low, true, false, false, 10},   {Mode::Full, false, false, false, 35},
        {Mode::Full, true, false, false, 360}, {Mode::High, false, true, false, 61.25f},
        {Mode::Low, false, false, true, 10},   {Mode::Low, true, false, true, 360},
    };
    for (const Case& one : cases) EXPECT_EQ(Cone(one.mode, one.isStickIdle, one.hasBoss, one.isLockFresh), one.degrees);
    EXPECT_FALSE(IsInReach(4.9f, false));
    EXPECT_TRUE(IsInReach(55, false));
    EXPECT_FALSE(IsInReach(56, false));
    EXPECT_TRUE(IsInReach(100, true));
}

TEST(AimAssistTest, TheBestTargetHasTheLowestScore) {
    const Shot clear{10, 5}, near{6, 5}, wide{10, 20};
    Shot covered = clear, lock = clear, dead = wide, deadCrate = wide;
    // The covered shot is the lock as well, so the test also shows that being locked doesn't
    // outweigh being out of the line of fire.
    covered.cantBeHit = covered.isLock = lock.isLock = true;
    dead.cantBeHit = dead.isDeadLock = deadCrate.cantBeHit = deadCrate.isDeadLock = deadCrate.isBreakable = true;
    for (Mode mode : {Mode::High, Mode::Full}) {
        EXPECT_LT(Score(mode, near), Score(mode, clear));
        EXPECT_LT(Score(mode, clear), Score(mode, wide));
        EXPECT_LT(Score(mode, clear), Score(mode, covered));
        EXPECT_GT(Score(mode, deadCrate), Score(mode, clear));
    }
    EXPECT_LT(Score(Mode::High, dead), Score(Mode::High, near)); // the aim rests a moment where the enemy died
    EXPECT_LT(Score(Mode::Full, lock), Score(Mode::Full, clear));
    // Both numbers fit the product of a shot's two values plus 100000: 10 * 5 + 100000 for the
    // lock. In Full mode a target that isn't the lock has 2000 added to its second value first,
    // which gives 120050.
    EXPECT_EQ(Score(Mode::High, lock), 100050);
    EXPECT_EQ(Score(Mode::Full, clear), 10 * 2005 + 100000);
}

TEST(AimAssistTest, TheAimTurnsTheShortWay) {
    // From 90 degrees toward 180 a step of a quarter pi ends at 135, while the length goes from 1
    // toward 2 by at most 0.5.
    const Vec2 turned = Turn({0, 1}, {-2, 0}, kPi / 4, 0.5f);
    EXPECT_NEAR(turned.Angle(), 135, 0.01f);
    EXPECT_NEAR(turned.Length(), 1.5f, 0.001f);
    // Steps larger than the way left end on the target instead of passing it.
    EXPECT_NEAR(Turn({1, 0}, {0, -1}, 10, 10).y, -1, 0.001f);
    // A zero vector has no direction to turn from, so the result takes the target's direction at
    // once and only the length is limited.
    EXPECT_EQ(Turn({}, {1, 0}, 1, 0.25f), Vec2(0.25f, 0));
}

TEST(AimPoseTest, BothSidesAimAlike) {
    for (bool isExtended : {false, true})
        for (float up : {-80.f, 0.f, 45.f}) {
            // Level is 0.5 and up lowers it: 45 degrees give 0.25 over the range of 180, and
            // 0.3125 over the extended 240.
            const float right = AnimatedRotation::ProgressAt(Rotation(up), false, isExtended);
            EXPECT_NEAR(right, 0.5f - up / (isExtended ? 240 : 180), 0.001f);
            // Below a mirrored figure angles have the other sign.
            EXPECT_NEAR(AnimatedRotation::ProgressAt(Rotation(-(180 - up)), true, isExtended), right, 0.001f);
        }
    // Past the ends of the range the progress is clamped. 130 degrees would give about -0.04, and
    // -130 about 1.04, which has to stay below 1.
    EXPECT_EQ(AnimatedRotation::ProgressAt(Rotation(130), false, true), 0);
    EXPECT_EQ(AnimatedRotation::ProgressAt(Rotation(-130), false, true), 0.9999f);
}

TEST(AimPoseTest, TheArmPointsAtTheMouseAndNeverBackward) {
    const Vec2 middle{0, 1.5f}, shoulder{0, 2}, muzzle{1, 2};
    EXPECT_NEAR(ArmRotation::AimAt({20, 2}, shoulder, muzzle, middle, 1).Angle(), 0, 0.01f);
    // A mouse as near as the muzzle is judged from the middle of the body: from the shoulder, half
    // a unit higher, the arm would point down.
    EXPECT_NEAR(ArmRotation::AimAt({1, 1.5f}, shoulder, muzzle, middle, 1).Angle(), 0, 0.01f);
    EXPECT_EQ(ArmRotation::AimAt({-1, 2.5f}, shoulder, muzzle, middle, 1).x, 0);
}

TEST(AimPoseTest, TheHeadTurnsAPartOfTheWay) {
    struct Case {
        float aim;
        bool facingRight;
        float degrees;
    };
    // The head turns a third of the way up but only 0.275 of the way down, measured from where the
    // hero faces: 90 becomes 30, and -90 becomes -24.75. Facing left flips the sign.
    for (const Case& one : {Case{90, true, 30}, Case{-90, true, -24.75f}, Case{90, false, -30}, Case{180, false, 0},
                            Case{-90, false, 24.75f}, Case{0, true, 0}})
        EXPECT_NEAR(HeadRotation::RotationFor(one.aim, one.facingRight, false).Signed(), one.degrees, 0.01f) << one.aim;
    // With the last flag set, 60 and 120 degrees give the same 30, and straight up gives no
    // rotation at all, so test IsSet before using the result.
    EXPECT_NEAR(HeadRotation::RotationFor(60, true, true).Signed(), 30, 0.01f);
    EXPECT_NEAR(HeadRotation::RotationFor(120, true, true).Signed(), 30, 0.01f);
    EXPECT_FALSE(HeadRotation::RotationFor(90, true, true).IsSet());
}
}
