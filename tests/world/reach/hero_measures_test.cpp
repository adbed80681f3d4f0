#include "world/reach/hero_measures.h"

#include "hero/hero_test.h"

// Rooms are proved with these numbers. When the hero is changed and one of them fails, change it too: the content
// builder then says which rooms no longer work.
namespace {
class HeroMeasuresTest : public HeroTest {};

TEST_F(HeroMeasuresTest, TheyAreThoseOfANewHero) {
    using namespace hero_measures;
    Enter("Flat");
    EXPECT_EQ(hero->thisCollider->size.x, kWidth);
    EXPECT_FLOAT_EQ(hero->thisCollider->size.y, kHeight - 0.04f);
    EXPECT_NEAR(hero->thisRigidbody->gravityScale * Physics::kGravity, kGravity, 0.01f);

    game.Hold("Jump");
    EXPECT_NEAR(Rise(1.2f), kJumpSpeed * kJumpSpeed / (2 * kGravity), 0.05f);
    game.Release("Jump");
    game.Hold("Horizontal");
    game.Frames(3);
    EXPECT_NEAR(Velocity().x, kRunSpeed, 0.01f);

    game.Hold("Jump");
    game.Seconds(0.4f);
    game.Hold("Dash");
    ASSERT_TRUE(game.Until([&] { return hero->isDashing; }, 0.1f));
    EXPECT_NEAR(Velocity().x, kDashSpeed, 0.01f);
    int frames = 0;
    for (; hero->isDashing && frames < 60; ++frames) game.Frames(1);
    EXPECT_NEAR(float(frames) * GameBench::kFrame, kDashTime, 1.5f * GameBench::kFrame);
}
}
