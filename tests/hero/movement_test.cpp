#include "hero_test.h"

#include "core/game_options.h"
#include "engine/animation/animator.h"
#include "engine/log.h"

#include <random>

// How the hero feels under the fingers. Whoever changes a number here has played it.
namespace {
class MovementTest : public HeroTest {};

TEST_F(MovementTest, AJumpIsAsHighAsTheButtonIsHeld) {
    Enter("Slopes");
    game.Hold("Jump");
    EXPECT_NEAR(Rise(1.2f), 6.5f, 0.1f);
    game.Release("Jump");
    game.Seconds(0.3f);
    game.Press("Jump");
    const float hop = Rise(1.2f);
    EXPECT_GT(hop, 0.8f);
    EXPECT_LT(hop, 3.2f);
}

TEST_F(MovementTest, LettingGoOnTheWayDownDoesNotSlowTheFall) {
    Enter("Slopes");
    game.Hold("Jump");
    ASSERT_TRUE(game.Until([&] { return Velocity().y < -8; }, 1));
    game.Release("Jump");
    game.Frames(3);
    EXPECT_LT(Velocity().y, -10);
}

TEST_F(MovementTest, AShortPressWaitsInTheRecordForTheFriend) {
    Enter("Slopes");
    Platformer2DUserControl::PlayerInput& record = hero->userControl->playerInput;
    record.Clear();
    game.Press("Jump");
    game.Frames(4);
    EXPECT_TRUE(record.jumpInput);
}

TEST_F(MovementTest, ADashFollowsTheHillWithoutHopping) {
    Enter("Slopes");
    Stand(At("SpawnPoint_01") + Vec3(10, 6)); // the top
    game.Hold("Horizontal");
    game.Hold("Dash");
    game.Seconds(0.2f);
    for (int i = 0; i < 6; ++i) {
        const float before = Feet();
        game.Frames(1);
        EXPECT_NEAR(before - Feet(), 0.28f, 0.02f) << i;
    }
}

TEST_F(MovementTest, RunningStartsAndStopsWithinTwoFrames) {
    Enter("Slopes");
    const float start = hero->Position().x;
    game.Hold("Horizontal");
    game.Frames(2);
    EXPECT_GT(hero->Position().x, start);
    game.Seconds(0.2f);
    EXPECT_NEAR(Velocity().x, 15, 0.1f);
    game.Release("Horizontal");
    game.Frames(2);
    const float stopped = hero->Position().x;
    game.Seconds(0.3f);
    EXPECT_NEAR(hero->Position().x, stopped, 0.1f);
}

TEST_F(MovementTest, AJumpAskedForJustBeforeLandingStillCome) {
    Enter("Slopes");
    const float ground = Feet();
    for (bool isHeld : {true, false}) {
        Fall(hero->Position() + Vec3(0, 5));
        hero->jumpCountNow = 1;
        ASSERT_TRUE(game.Until([&] { return Feet() < ground + 1.5f; }));
        game.Hold("Jump");
        game.Frames(1);
        if (!isHeld) game.Release("Jump");
        ASSERT_TRUE(game.Until([&] { return hero->isOnGround; }, 1));
        EXPECT_EQ(Rise(0.4f) > 1, isHeld);
        game.Release("Jump");
        game.Seconds(0.8f);
    }
}

TEST_F(MovementTest, AJumpJustPastTheEdgeStillCounts) {
    Enter("Floors");
    struct Case {
        float late; // seconds after the edge
        bool jumps;
    };
    for (const Case& c : {Case{0.1f, true}, Case{0.3f, false}}) {
        Stand(At("SpawnPoint_01") + Vec3(4, 10)); // on the floor above, near its end
        const float floor = Feet();
        ASSERT_GT(floor, At("SpawnPoint_01").y + 4);
        game.Hold("Horizontal");
        ASSERT_TRUE(game.Until([&] { return !hero->isOnGround; }, 2));
        game.Seconds(c.late);
        game.Hold("Jump");
        game.Frames(2);
        EXPECT_EQ(Velocity().y > 20, c.jumps) << c.late;
        game.Release("Jump");
        game.Release("Horizontal");
        game.Seconds(1);
    }
}

TEST_F(MovementTest, ThereIsNoSecondJumpInTheAir) {
    Enter("Slopes");
    game.Press("Jump");
    game.Seconds(0.12f);
    game.Hold("Jump");
    game.Frames(2);
    EXPECT_LT(Velocity().y, 20);
}

TEST_F(MovementTest, FloorsLetTheHeroUpHoldItAndLetItDown) {
    Enter("Floors");
    const float ground = Feet();
    game.Hold("Jump");
    game.Seconds(1);
    game.Release("Jump");
    EXPECT_NEAR(Feet(), ground + 4.5f, 0.1f);
    EXPECT_TRUE(hero->isOnOneWayCollision);
    game.Hold("Vertical", -1);
    game.Seconds(0.8f);
    EXPECT_NEAR(Feet(), ground, 0.1f);
    EXPECT_FALSE(hero->isStomping);
}

TEST_F(MovementTest, SlopesAreRunUpAndDownWithoutLeavingTheGround) {
    Enter("Slopes");
    for (float way : {1.f, -1.f}) {
        Stand(At("SpawnPoint_01") + Vec3(way > 0 ? 0 : 18, 0));
        const float ground = Feet(), start = hero->Position().x;
        float top = ground;
        int framesInAir = 0;
        game.Hold("Horizontal", way);
        ASSERT_TRUE(game.Until(
            [&] {
                top = std::max(top, Feet());
                framesInAir += !hero->isOnGround;
                return std::abs(hero->Position().x - start) > 17;
            },
            2));
        game.Release("Horizontal");
        EXPECT_GT(top, ground + 3.5f);
        EXPECT_EQ(framesInAir, 0) << way;
        game.Seconds(0.2f);
    }
}

TEST_F(MovementTest, NobodySlidesDownASlope) {
    Enter("Slopes");
    Stand(At("SpawnPoint_01") + Vec3(6, 5));
    game.Seconds(0.3f);
    const Vec3 stood = hero->Position();
    ASSERT_GT(stood.y, At("SpawnPoint_01").y + 0.5f);
    game.Seconds(1);
    EXPECT_LT((hero->Position() - stood).Length(), 0.05f);
}

TEST_F(MovementTest, MovingFloorsCarryWhoStandsOnThem) {
    Enter("Lifts");
    for (const char* lift : {"JungleLift", "Elevator"}) {
        const Ref<SceneObject> slab = FindObject(lift)->FindChild("Slab");
        Stand(slab->Position() + Vec3(0, 0.1f));
        const Vec3 place = hero->Position() - slab->Position(), before = slab->Position();
        for (int i = 0; i < 20; ++i) {
            game.Seconds(0.2f);
            EXPECT_LT((hero->Position() - slab->Position() - place).Length(), 0.2f) << lift << i;
        }
        EXPECT_GT((slab->Position() - before).Length(), 0.5f);
    }
}

// Keys change at sixths of a second, which is a frame's end at all of these.
TEST(FrameRateTest, MakesNoDifference) {
    struct Key {
        int sixth;
        const char* action;
        float amount;
    };
    const std::vector<std::pair<std::string, std::vector<Key>>> scripts = {
        {"Slopes",
         {{3, "Horizontal", 1},
          {5, "Jump", 1},
          {9, "Jump", 0},
          {11, "Jump", 1},
          {13, "Jump", 0},
          {16, "Horizontal", 0}}},
        {"Floors",
         {{3, "Jump", 1},
          {7, "Jump", 0},
          {10, "Jump", 1},
          {14, "Jump", 0},
          {16, "Horizontal", 1},
          {18, "Horizontal", 0}}},
        {"Slopes",
         {{3, "Horizontal", 1},
          {4, "Dash", 1},
          {6, "Dash", 0},
          {7, "Jump", 1},
          {10, "Jump", 0},
          {11, "Horizontal", 0}}},
        {"Floors", {{3, "Horizontal", 1}, {5, "Jump", 1}, {8, "Jump", 0}, {9, "Horizontal", 0}}},
        {"Lifts", {{3, "Horizontal", 1}, {4, "Jump", 1}, {9, "Jump", 0}, {10, "Horizontal", 0}}},
        {"Slopes", {{3, "Horizontal", 1}, {4, "Dash", 1}, {12, "Dash", 0}, {13, "Horizontal", 0}}}, // up the wall
        {"Floors", {{3, "Jump", 1}, {3, "Vertical", -1}, {4, "Vertical", 0}, {6, "Jump", 0}}},
        {"Floors", {{3, "Jump", 1}, {5, "Jump", 0}, {11, "Dash", 1}, {15, "Dash", 0}}}, // along a floor and off its end
        {"Shaft", {{3, "Horizontal", 1}, {7, "Jump", 1}, {8, "Horizontal", 0}, {10, "Jump", 0}}}, // beside an opening
        // A dash goes on uphill.
        {"Slopes", {{0, "Dash", 1}, {1, "Dash", 0}, {2, "Jump", 1}, {2, "Dash", 1}, {4, "Dash", 0}, {5, "Jump", 0}}},
        // A stomp onto a slope stays there.
        {"Slopes",
         {{0, "Jump", 1}, {1, "Dash", 1}, {2, "Dash", 0}, {2, "Vertical", -1}, {3, "Vertical", 0}, {5, "Jump", 0}}},
        // Down through a floor that it came up through.
        {"Floors",
         {{2, "Jump", 1},
          {3, "Jump", 0},
          {6, "Horizontal", 1},
          {7, "Jump", 1},
          {8, "Horizontal", 0},
          {14, "Horizontal", -1},
          {15, "Jump", 0},
          {16, "Vertical", -1},
          {17, "Horizontal", 0},
          {17, "Vertical", 0}}},
        // It comes to rest on a slope.
        {"Slopes",
         {{1, "Jump", 1},
          {1, "Dash", 1},
          {2, "Dash", 0},
          {4, "Horizontal", -1},
          {5, "Jump", 0},
          {7, "Jump", 1},
          {8, "Jump", 0},
          {10, "Horizontal", 1},
          {10, "Jump", 1},
          {15, "Horizontal", -1},
          {15, "Jump", 0},
          {18, "Horizontal", 0}}},
        // Letting go on a wall does not cut the next jump short.
        {"Slopes",
         {{1, "Jump", 1},
          {2, "Horizontal", -1},
          {4, "Horizontal", 1},
          {4, "Dash", 1},
          {5, "Horizontal", 0},
          {7, "Dash", 0},
          {8, "Dash", 1},
          {9, "Horizontal", 1},
          {9, "Jump", 0},
          {10, "Dash", 0},
          {12, "Jump", 1},
          {13, "Jump", 0},
          {14, "Horizontal", 0}}},
    };
    for (const auto& [room, keys] : scripts) {
        std::optional<Vec3> end;
        for (int framesPerSecond : {60, 30, 144, 240}) {
            GameBench game;
            game.Start("W01_PracticeRoom_" + room);
            size_t next = 0;
            for (int frame = 0; frame < framesPerSecond * 5; ++frame) {
                for (; next < keys.size() && frame * 6 >= (keys[next].sixth + 6) * framesPerSecond; ++next)
                    game.Hold(keys[next].action, keys[next].amount);
                Engine::Frame(1 / float(framesPerSecond));
            }
            const Ref<PlatformerCharacter2D> hero = SessionData::FindInstance()->player;
            EXPECT_TRUE(hero->isOnGround);
            if (!end) end = hero->Position();
            EXPECT_LT((hero->Position() - *end).Length(), 0.5f)
                << room << " at " << framesPerSecond << ": " << hero->Position().x << ", " << hero->Position().y
                << " instead of " << end->x << ", " << end->y;
        }
    }
}

// Whoever hammers on the keys finds no way out of the room and none to break it.
TEST(RandomInputTest, LeavesTheHeroInTheRoomAndAlive) {
    const char* hours = std::getenv("HERO_MINUTES"); // by hand: an hour of game time
    const int minutes = hours ? std::atoi(hours) : 2;
    int errors = 0;
    ListenToLog([&](LogLevel level, const std::string& text) {
        if (level == LogLevel::Error && ++errors < 5) ADD_FAILURE() << text;
    });
    for (const char* room : {"Slopes", "Floors", "Shaft", "Lifts"}) {
        GameBench game;
        game.Start(std::string("W01_PracticeRoom_") + room);
        game.Seconds(1);
        const Ref<PlatformerCharacter2D> hero = SessionData::FindInstance()->player;
        std::mt19937 chance(11);
        for (int frame = 0; frame < minutes * 15 * 60; ++frame) {
            switch (chance() % 40) {
            case 0: game.Hold("Horizontal", float(int(chance() % 3) - 1)); break;
            case 1: game.Hold("Jump"); break;
            case 2: game.Release("Jump"); break;
            case 3: game.Hold("Vertical", chance() % 3 == 0 ? -1.f : 0.f); break;
            case 4: game.Hold("Dash", float(chance() % 2)); break;
            case 5: game.Press(chance() % 2 ? "SuperPower1" : "SuperPower2"); break;
            }
            game.Frames(1);
            const Vec3 at = hero->Position();
            ASSERT_TRUE(std::abs(at.x) < 17 && std::abs(at.y) < 13)
                << room << " frame " << frame << ": " << at.x << ", " << at.y;
        }
        for (const char* action : {"Horizontal", "Jump", "Vertical", "Dash"}) game.Release(action);
        game.Seconds(2);
        const float before = hero->Position().x;
        game.Hold("Horizontal", before > 0 ? -1 : 1);
        game.Seconds(0.3f);
        EXPECT_GT(std::abs(hero->Position().x - before), 0.5f) << room;
    }
    StopListeningToLog();
}
}
