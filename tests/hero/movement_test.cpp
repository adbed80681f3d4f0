#include "game_bench.h"

#include "engine/physics/body.h"

#include <gtest/gtest.h>

// How the hero feels under the fingers. Whoever changes a number here has played it.
namespace {
constexpr const char* kHall = "##############################\n"
                              "#                            #\n"
                              "#                            #\n"
                              "#                            #\n"
                              "#                            #\n"
                              "#                            #\n"
                              "#                            #\n"
                              "#                            #\n"
                              "#        =====               #\n"
                              "#                        ~~~~#\n"
                              "#                      ~~~~~~#\n"
                              "#  S      U      L   ~~~~~~~~#\n"
                              "##################~~~~~~~~~~~#\n"
                              "##############################";

class MovementTest : public testing::Test {
protected:
    GameBench game;
    Ref<SceneObject> hero;

    void Stand(char place) {
        game.DrawRoom(kHall);
        hero = game.Put("Hero", game.At(place) + Vec2(0, 0.1f));
        game.Seconds(0.3f);
    }
    // How high the feet come above where they are now.
    float Rise(float seconds) {
        const float ground = hero->Position().y;
        float top = ground;
        game.Until([&] { return top = std::max(top, hero->Position().y), false; }, seconds);
        return top - ground;
    }
};

TEST_F(MovementTest, AJumpIsAsHighAsTheButtonIsHeld) {
    Stand('L');
    game.Hold("Jump");
    EXPECT_NEAR(Rise(1.2f), 6.5f, 0.15f);
    game.Release("Jump");
    game.Seconds(0.3f);
    game.Press("Jump");
    const float hop = Rise(1.2f);
    EXPECT_GT(hop, 0.8f);
    EXPECT_LT(hop, 3);
}

TEST_F(MovementTest, RunningStartsAtOnceAndStopsWithinAStep) {
    Stand('S');
    const float start = hero->Position().x;
    game.Hold("Horizontal");
    game.Frames(2);
    EXPECT_GT(hero->Position().x, start);
    game.Seconds(0.3f);
    EXPECT_NEAR(hero->GetComponent<Body>()->velocity.x, 12, 0.3f);
    game.Release("Horizontal");
    const float released = hero->Position().x;
    game.Seconds(0.5f);
    EXPECT_LT(hero->Position().x, released + 1);
    EXPECT_NEAR(hero->GetComponent<Body>()->velocity.x, 0, 0.01f);
}

TEST_F(MovementTest, AJumpAskedForTooEarlyStillComes) {
    Stand('L');
    const float ground = hero->Position().y;
    hero->SetPosition(hero->Position() + Vec3(0, 3));
    ASSERT_TRUE(game.Until([&] { return hero->Position().y < ground + 1; }));
    game.Press("Jump");
    ASSERT_TRUE(game.Until([&] { return hero->Position().y < ground + 0.2f; }));
    EXPECT_GT(Rise(0.5f), 0.8f);
}

TEST_F(MovementTest, AJumpJustPastTheEdgeStillCounts) {
    Stand('U');
    game.Hold("Jump"); // up onto the floor with the edge
    game.Seconds(1.2f);
    game.Release("Jump");
    const float floor = hero->Position().y;
    ASSERT_GT(floor, game.At('U').y + 4);
    game.Hold("Horizontal");
    ASSERT_TRUE(game.Until([&] { return hero->Position().y < floor - 0.05f; }));
    game.Hold("Jump");
    EXPECT_GT(Rise(0.6f), 5);
}

TEST_F(MovementTest, OneWayFloorsHoldFromAboveAndOpenOnTheWayDown) {
    Stand('U');
    const float ground = hero->Position().y;
    game.Hold("Jump");
    game.Seconds(1.2f);
    game.Release("Jump");
    EXPECT_NEAR(hero->Position().y, ground + 6, 0.2f);
    game.Hold("Vertical", -1);
    game.Seconds(0.8f);
    EXPECT_NEAR(hero->Position().y, ground, 0.1f);
}

TEST_F(MovementTest, NobodySlidesDownASlope) {
    Stand('L');
    game.Hold("Horizontal");
    game.Seconds(0.5f);
    game.Release("Horizontal");
    game.Seconds(0.3f);
    const Vec3 stood = hero->Position();
    EXPECT_GT(stood.y, game.At('L').y + 0.5f);
    game.Seconds(1);
    EXPECT_LT((hero->Position() - stood).Length(), 0.05f);
}

TEST(ThornsTest, HurtAndSendBackToTheStart) {
    GameBench game;
    game.Start("W01_Room_11_00_01");
    game.Seconds(0.3f);
    const Ref<SceneObject> hero = FindWithTag("Player");
    const Vec3 start = hero->Position();
    const float pit = -11;
    hero->SetPosition({5, pit + 4});
    ASSERT_TRUE(game.Until([&] { return hero->Position().y < pit; }, 2));
    EXPECT_TRUE(game.Until([&] { return (hero->Position() - start).Length() < 0.2f; }, 2));
}
}
