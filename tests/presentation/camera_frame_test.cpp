/*
 * Checks the camera's arithmetic without a game: each function gets plain numbers and returns a
 * result that can be worked out by hand. The cases cover the view's shape, looking ahead, keeping
 * one or two heroes in view, the room's borders and the easing of the distance.
 */
#include "presentation/camera/camera_frame.h"

#include <gtest/gtest.h>

using namespace camera_frame;

namespace {
constexpr float kWide = 16 / 9.f, kNarrow = 4 / 3.f;

TEST(CameraFrameTest, TheEyeAndItsAngleFollowTheScreensShape) {
    EXPECT_NEAR(EyeDepth(kWide), -10, 0.01f);
    EXPECT_NEAR(EyeDepth(kNarrow), -10.57f, 0.01f);
    // Wider screens than 16:9 keep the same depth exactly; only narrower ones move the eye back.
    EXPECT_EQ(EyeDepth(21 / 9.f), -10);
    EXPECT_NEAR(FieldOfView(15, kWide), 125, 0.01f);
    EXPECT_NEAR(FieldOfView(15, kNarrow), 127, 0.01f);
    EXPECT_NEAR(FieldOfView(25, kWide), 135, 0.01f);
}

TEST(CameraFrameTest, ThePictureComesToRestWhenNothingMoves) {
    EXPECT_EQ(IdleBlend(0.1f), 0);
    // 0.35 lies in the middle between 0.1, where the blend is still 0, and 0.6, where it is
    // complete.
    EXPECT_NEAR(IdleBlend(0.35f), 0.5f, 0.001f);
    EXPECT_EQ(IdleBlend(0.6f), 1);
}

TEST(CameraFrameTest, LookingAheadTakesTimeAndADashLess) {
    struct Case {
        float seconds;
        bool isDashing;
        float way; // toward a goal 100 units away
    };
    // Three times the time brings only 3 units instead of 6, so a long frame can't throw the view
    // far ahead. Dashing makes each step four times as long.
    for (const Case& one : {Case{0.1f, false, 2}, Case{0.1f, true, 8}, Case{0.3f, false, 3}, Case{0.3f, true, 12}})
        EXPECT_NEAR(LookAhead({}, {100, 0}, one.seconds, one.isDashing).x, one.way, 0.001f);
    // A goal only 1 unit away is reached in one step, exactly, instead of being approached by ever
    // smaller shares.
    EXPECT_EQ(LookAhead({1, 1}, {1, 2}, 0.1f, false), Vec2(1, 2));
}

TEST(CameraFrameTest, WhatIsFarAboveCountsTwice) {
    EXPECT_EQ(PullUp(4, 0), 4);
    // Only the part above 4 is doubled: 7 is 4 + 3 and becomes 4 + 6 = 10. Heights below the hero
    // stay as they are.
    EXPECT_EQ(PullUp(7, 0), 10);
    EXPECT_EQ(PullUp(-9, 0), -9);
}

TEST(CameraFrameTest, TheHeroStaysInThePicture) {
    struct Case {
        Vec2 camera;
        float aspect;
        Vec2 held;
        float boost;
    };
    // The hero stands at the origin. The sideways limit shrinks with the aspect, and the limit is
    // 12.5 upward but only 10.5 downward. The boost can rise before the place is corrected: at a
    // height of 9 nothing is moved, yet it is 2.
    const Case cases[] = {
        {{40, 0}, kWide, {27.39f, 0}, 1},
        {{-40, 0}, kWide, {-27.39f, 0}, 1},
        {{40, 0}, kNarrow, {18.5f, 0}, 1},
        {{0, 20}, kWide, {0, 12.5f}, 13 / 6.f + 1},
        {{0, -20}, kWide, {0, -10.5f}, 17 / 3.f},
        {{0, 9}, kWide, {0, 9}, 2},
        {{3, -9}, kWide, {3, -9}, 2},
    };
    for (const Case& one : cases) {
        const Step step = HoldHero(one.camera, {}, one.aspect);
        EXPECT_NEAR(step.place.x, one.held.x, 0.01f);
        EXPECT_NEAR(step.place.y, one.held.y, 0.01f);
        EXPECT_NEAR(step.nextBoost, one.boost, 0.01f) << one.camera.y;
    }
}

TEST(CameraFrameTest, AFriendWhoIsLeftBehindCountsLessAndLess) {
    const Vec2 half{30, 17}; // two fit in who are 54 units apart, or 25.5 one above the other
    // Shares are full up to the distance that fits, half at 1.15 times that distance, and 0 far
    // beyond it. The sign of the offset doesn't matter.
    for (auto [apart, share] :
         {std::pair(Vec2(-54, 25), 1.f), {{54 * 1.15f, 0}, 0.5f}, {{0, -25.5f * 1.15f}, 0.5f}, {{100, 0}, 0.f}})
        EXPECT_NEAR(WeightOfFriendAt(apart, half), share, 0.001f) << apart.x;
}

TEST(CameraFrameTest, BothOfTwoStayInThePicture) {
    const Vec2 half{30, 17};
    // The heroes stand at the middle plus and minus aside. With aside 20 and a half view of 30, a
    // camera at 7 sees from -23 on, 3 units left of the hero at -20. Upward, the hero at 5 needs
    // 5.5 units below the top edge: -6.5 + 17 - 5.5 = 5.
    const struct {
        Vec2 camera, aside, held;
    } cases[] = {
        {{5, -1}, {20, 0}, {5, -1}},                               // both are in it
        {{50, -1}, {20, 0}, {7, -1}},                              // 3 units from its left edge
        {{50, -1}, {-20, 0}, {7, -1}},                             // whoever it is
        {{-50, -1}, {20, 0}, {-7, -1}}, {{0, 40}, {0, 5}, {0, 9}}, // 3 above its lower edge
        {{0, -40}, {0, 5}, {0, -6.5f}},                            // and under the HUD
        {{9, 9}, {40, 0}, {0, 9}}, // no room for both: each is as near to it as the other
    };
    for (const auto& one : cases) {
        const Vec2 held = HoldBoth(one.camera, {}, one.aside, half);
        EXPECT_NEAR(held.x, one.held.x, 0.001f) << one.camera.x;
        EXPECT_NEAR(held.y, one.held.y, 0.001f) << one.camera.y;
    }
}

TEST(CameraFrameTest, NothingOutsideTheBordersIsSeen) {
    // A half height of 10 with an aspect of 2 gives a half width of 20, so the camera may go to 30
    // - 20 = 10 sideways and 20 - 10 = 10 up. With a half height of 25 the limits cross in both
    // directions.
    const Vec2 low{-30, -20}, high{30, 20};
    EXPECT_EQ(KeepInside({50, 50}, low, high, 10, 2, 0), Vec2(10, 10));
    EXPECT_EQ(KeepInside({-50, -50}, low, high, 10, 2, 0), Vec2(-10, -10));
    EXPECT_EQ(KeepInside({3, 4}, low, high, 10, 2, 0), Vec2(3, 4));
    // A room that is too small is seen from its middle: the camera must not jump between the crossed limits.
    EXPECT_EQ(KeepInside({9, -30}, low, high, 25, 2, 0), Vec2(0, 0));
    EXPECT_EQ(KeepInside({9, 30}, low, high, 25, 2, 0), Vec2(0, 0));
}

TEST(CameraFrameTest, AtThePagesEdgeALittleMoreIsSeen) {
    const Rect box{-20, -15, 40, 30};
    // The last argument tells which edges of the page the cell touches: -1 and 1 mean left and
    // top. Those two borders move outward, and the right one must stay untouched.
    const Borders inner = BordersOf(box, 15, {}), corner = BordersOf(box, 15, {-1, 1});
    EXPECT_NEAR(inner.lowest.x, -20 + 2.25f * 1.5f, 0.001f);
    EXPECT_NEAR(inner.highest.y, 15 - 2 * 1.5f, 0.001f);
    EXPECT_NEAR(corner.lowest.x, inner.lowest.x - 0.2f, 0.001f);
    EXPECT_NEAR(corner.highest.y, inner.highest.y + 2 / 3.f, 0.001f);
    EXPECT_EQ(corner.highest.x, inner.highest.x);
}

TEST(CameraFrameTest, ANewDistanceWaitsAndThenEases) {
    // A negative time means that the wait isn't over, so the old distance holds. Halfway through,
    // at 1 of 2 seconds, it is the mean of 20 and 15. A duration of 0 has to give the goal without
    // dividing by it.
    EXPECT_EQ(EaseDistance(20, 15, -0.5f, 2), 20);
    EXPECT_NEAR(EaseDistance(20, 15, 1, 2), 17.5f, 0.001f);
    EXPECT_EQ(EaseDistance(20, 15, 2, 2), 15);
    EXPECT_EQ(EaseDistance(20, 15, 0.016f, 0), 15); // at once
}
}
