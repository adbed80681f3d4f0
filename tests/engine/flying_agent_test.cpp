/*
 * Flies an agent through a small room and checks where it heads, how it gets there and when it
 * halts. The map is generated from an outline and obstacles and made current before the agent is
 * added. SetDestination then picks a goal, and engine frames move the agent towards it. The tests
 * look at its position, goal, rotation and arrivals between frames.
 */
#include "engine/physics/flying_agent.h"

#include "engine/engine.h"
#include "engine/physics/physics.h"
#include "engine/time.h"

#include <gtest/gtest.h>

namespace {
class FlyingAgentTest : public testing::Test {
protected:
    void SetUp() override {
        Engine::Start({.window = false, .seed = 1});
        // As long as the frames of the tests, so that a frame makes one fixed step.
        Time::SetFixedDelta(0.02f);
        // A room of 30 x 20 with a wall from the floor almost to the ceiling, and a closed chamber on the right.
        map = SceneObject::Make("map")->AddComponent<FlightMap>();
        map->outline = {{0, 0}, {0, 20}, {30, 20}, {30, 0}};
        map->obstacles = {{{14, 0}, {14, 15}, {16, 15}, {16, 0}},
                          {{24, 0}, {24, 8}, {30, 8}, {30, 7}, {25, 7}, {25, 0}}};
        // Has to follow the outline and the obstacles; a test that adds an obstacle generates
        // again.
        map->Generate();
        map->MakeCurrent();
        agent = SceneObject::Make("agent")->AddComponent<FlyingAgent>();
        agent->SetPosition({5, 3});
        agent->whenArrived.Add(*agent, [this] { ++arrivals; });
    }
    void TearDown() override { Engine::Stop(); }

    Ref<FlightMap> map;
    Ref<FlyingAgent> agent;
    int arrivals = 0;
};

// The wall is 15 high, so the way from x = 5 to x = 20 leads over it. The 1500 frames are 30 s,
// far longer than the flight, so an agent that drifted or arrived twice would be caught. A light
// and a heavy agent must both manage.
TEST_F(FlyingAgentTest, FliesAroundWallsAndArrivesOnce) {
    for (float mass : {20.f, 200.f}) {
        agent->mass = mass;
        agent->SetPosition({5, 3});
        agent->SetDestination({20, 3});
        EXPECT_EQ(agent->Goal(), Vec2(20, 3));
        arrivals = 0;
        float highest = 0;
        for (int i = 0; i < 1500; ++i) {
            Engine::Frame(0.02f);
            Vec2 position = agent->Position();
            ASSERT_TRUE(map->IsClear(position, position)) << position.x << ", " << position.y;
            highest = std::max(highest, position.y);
        }
        EXPECT_GT(highest, 15);
        EXPECT_LT((Vec2(agent->Position()) - Vec2(20, 3)).Length(), 0.2f);
        EXPECT_EQ(arrivals, 1);
        EXPECT_EQ(agent->MovingDirection(), Vec2());
    }
}

TEST_F(FlyingAgentTest, HeadsForTheNearestPointThatCanBeReached) {
    struct Case {
        Vec2 destination, goal;
    };
    // The first destination lies in the closed chamber, whose wall begins at x = 24; the goal is
    // expected 1 before it. The second is below the floor and moves to 1 above it. The third can
    // be reached and must stay exactly as given.
    for (auto [destination, goal] : {Case{{27, 3}, {23, 3}}, Case{{10, -5}, {10, 1}}, Case{{8, 8}, {8, 8}}}) {
        agent->SetDestination(destination);
        EXPECT_LT((agent->Goal() - goal).Length(), 0.8f) << destination.x;
        EXPECT_EQ(agent->Goal() == destination, goal == destination);
    }
    // The goal of the last case must be gone too, not just left unchanged.
    agent->closestIfUnreachable = false;
    agent->SetDestination({27, 3});
    EXPECT_FALSE(agent->HasGoal());
}

TEST_F(FlyingAgentTest, LeavesASlotThatIsTooNarrowByItsOpening) {
    // Leaves a slot 1 wide between x = 16 and x = 17, open at y = 15. The boxes below give both
    // walls the same shape in the physics.
    map->obstacles.push_back({{17, 0}, {17, 15}, {19, 15}, {19, 0}});
    map->Generate();
    for (const float x : {15.f, 18.f}) {
        const Ref<SceneObject> pillar = SceneObject::Make("pillar");
        pillar->SetPosition({x, 7.5f});
        pillar->AddComponent<BoxCollider>()->size = {2, 15};
    }
    // The opening is 4 above, while the free air to the left of the wall begins at x = 14, just
    // 2.4 away. Heading straight for the nearest free point would lead through the wall.
    agent->SetPosition({16.4f, 11}); // the air behind the pillar is nearer than the air above
    agent->SetDestination({5, 3});
    for (int i = 0; i < 400; ++i) {
        Engine::Frame(0.02f);
        ASSERT_TRUE(Physics::InCircle(agent->Position(), 0.01f, kWalls).empty()) << agent->Position().y;
    }
    EXPECT_LT((Vec2(agent->Position()) - Vec2(5, 3)).Length(), 0.2f);
}

TEST_F(FlyingAgentTest, TurnsStopsAndIsSwitchedOffAtAnyTime) {
    agent->turningSpeed = 90;
    // So slow that the agent hardly moves while it turns.
    agent->maxSpeed = 0.1f;
    agent->SetDestination({5, 12});
    // 25 frames are 0.5 s, at 90 degrees a second 45 of the 90 degrees up to the destination. The
    // 30 frames below add 54, enough to finish.
    for (int i = 0; i < 25; ++i) Engine::Frame(0.02f);
    EXPECT_FALSE(agent->HasFinishedTurning());
    EXPECT_NEAR(agent->Object().WorldRotation().Degrees(), 45, 0.5f);
    for (int i = 0; i < 30; ++i) Engine::Frame(0.02f);
    EXPECT_TRUE(agent->HasFinishedTurning());

    agent->maxSpeed = 10;
    agent->SetEnabled(false);
    Vec3 position = agent->Position();
    for (int i = 0; i < 10; ++i) Engine::Frame(0.02f);
    EXPECT_EQ(agent->Position(), position);
    // No new destination is set: the agent must remember the old one while it is switched off.
    agent->SetEnabled(true);
    for (int i = 0; i < 25; ++i) Engine::Frame(0.02f);
    EXPECT_GT(agent->Position().y, position.y + 0.5f);
    EXPECT_NEAR(agent->MovingDirection().y, 1, 0.01f);
    agent->Stop();
    position = agent->Position();
    Engine::Frame(0.02f);
    EXPECT_EQ(agent->Position(), position);
}
}
