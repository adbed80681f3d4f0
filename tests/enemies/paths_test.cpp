/*
 * Builds paths out of loose points, lets followers run along them and compares their places after
 * a counted number of frames. A path definition gives the order of its points through a cursor, a
 * follower turns that order into movement, and a set of columns picks single points by place or by
 * chance. The expected places rest on frames of a sixtieth of a second: a speed of 6 makes 0.1
 * units a frame. Helpers only set fields, so a test can still change a follower before the first
 * frame moves it.
 */
#include "core/game_master.h"
#include "enemies/paths/follow_path.h"
#include "enemies/paths/path_points.h"
#include "engine/animation/animator.h"
#include "engine/animation/controller.h"
#include "game_bench.h"
#include "hazards/platforms/moving_platform.h"
#include "world/variants/choose_variant.h"

#include <gtest/gtest.h>
#include <nlohmann/json.hpp>

namespace {
using MoveType = PathDefinition::MoveType;

class PathsTest : public testing::Test {
protected:
    GameBench game{GameBench::Tables};
    // The bench is a member and therefore built before this body runs, so the factor is 1 whatever
    // the bench's start has made of it.
    PathsTest() { GameMaster::EnemiesGlobalDangerFactor = 1; }

    static Ref<SceneObject> Point(Vec2 place) {
        Ref<SceneObject> point = SceneObject::Make("Point");
        point->SetPosition(place);
        return point;
    }
    static Ref<PathDefinition> Path(MoveType type, const std::vector<Vec2>& places) {
        Ref<PathDefinition> path = SceneObject::Make("Path")->AddComponent<PathDefinition>();
        path->moveType = type;
        for (Vec2 place : places) path->Points.push_back(Point(place));
        return path;
    }
    // Leaves the follower where it was made. Putting it on the first point of its path is left to
    // the frames that follow.
    template <class T = FollowPath> static Ref<T> Follower(const Ref<PathDefinition>& path, float speed) {
        Ref<T> follower = SceneObject::Make("Saw")->AddComponent<T>();
        follower->Path = path;
        follower->Speed = speed;
        return follower;
    }
};

TEST_F(PathsTest, ACursorWalksTheWayThatItsPathSays) {
    struct Case {
        MoveType type;
        int points;
        std::string way;
    };
    // Each digit is the index of the point that the cursor stands on after a move. Going both ways
    // turns at the ends without giving them twice, going one way jumps from the last to the first.
    // A single point is given again and again, and an empty path refuses the first move.
    for (const Case& c : {Case{MoveType::TwoDirection, 4, "012321012"}, Case{MoveType::OneDirection, 4, "012301230"},
                          Case{MoveType::Circle, 3, "012012012"}, Case{MoveType::TwoDirection, 2, "010101010"},
                          Case{MoveType::OneDirection, 2, "010101010"}, Case{MoveType::TwoDirection, 1, "000000000"},
                          Case{MoveType::TwoDirection, 0, ""}}) {
        const Ref<PathDefinition> path = Path(c.type, std::vector<Vec2>(size_t(c.points)));
        PathDefinition::Enumerator cursor = path->GetPathEnumerator();
        std::string way;
        // The points of a case share one place, so the search has to go by object and not by
        // position.
        for (int i = 0; i < 9 && cursor.MoveNext(); ++i)
            way += std::to_string(std::ranges::find(path->Points, cursor.Current()) - path->Points.begin());
        EXPECT_EQ(way, c.way) << NameOf(c.type) << " of " << c.points;
    }
}

TEST_F(PathsTest, PointsInColumnsAreFoundByPlaceAndByChance) {
    Ref<PathPoints> points = SceneObject::Make("Points")->AddComponent<PathPoints>();
    for (float x : {0.f, 10.f, 20.f})
        points->zonesTransforms.push_back({"Zone", {Point({x, 10}), Point({x, 5}), Point({x, 0})}});
    points->zonesVerticalBorders = {Point({15, 0}), Point({5, 0})}; // in any order
    points->zonesHorizontalBorders = {Point({0, 7}), Point({0, 2})};
    // The borders split the columns at x 5 and 15 and the rows at y 7 and 2. A place exactly on a
    // border, as {5, 7}, belongs to the left column and the upper row, and places far outside get
    // the nearest corner.
    const std::pair<Vec2, Vec2> cases[] = {
        {{-9, 20}, {0, 10}}, {{5, 7}, {0, 10}}, {{5.1f, 6.9f}, {10, 5}}, {{99, -9}, {20, 0}}};
    for (const auto& [place, expected] : cases)
        EXPECT_EQ(Vec2(points->GetPointInVerticalColumn(place, false)->Position()), expected) << place.x;

    std::set<float> heights;
    Ref<SceneObject> last;
    // Height 3 lies between the borders 2 and 7, in the row of the points at 5, so 5 and 10 are
    // allowed. A hundred draws make it all but certain that both turn up. The first draw has no
    // previous point and must still give one.
    for (int i = 0; i < 100; ++i) {
        heights.insert(points->GetPointInVerticalColumn({10, 3}, true)->Position().y);
        const Ref<SceneObject> next = points->GetRandomPoint(last);
        EXPECT_NE(next, last);
        last = next;
    }
    EXPECT_EQ(heights, (std::set<float>{5, 10})); // never below the place

    // With one point there is nothing else to choose, so the rule against repeating gives way.
    points->zonesTransforms = {{"Only", {last}}};
    EXPECT_EQ(points->GetRandomPoint(last), last);
}

TEST_F(PathsTest, AFollowerKeepsItsSpeedThroughAllPoints) {
    std::vector<Vec2> places;
    for (int x = 0; x <= 30; ++x) places.push_back({float(x), 0});
    // At 150 a frame covers 2.5 units between points that are 1 apart, so the rest of a step must
    // carry over to the next point. Six frames make 1 and 15 units, short of the far end at 30.
    for (float speed : {10.f, 150.f}) { // the second passes two points and more in a frame
        const Ref<FollowPath> follower = Follower(Path(MoveType::TwoDirection, places), speed);
        game.Frames(6);
        EXPECT_NEAR(follower->Position().x, speed / 10, 0.01f);
        EXPECT_TRUE(follower->isOnTarget);
    }
}

TEST_F(PathsTest, WhoGoesOneWayBeginsAnewAndAPlatformOfAStreamEnds) {
    const Ref<PathDefinition> path = Path(MoveType::OneDirection, {{0, 0}, {1, 0}});
    const Ref<FollowPath> saw = Follower(path, 6), platform = Follower(path, 6);
    platform->Object().AddComponent<MovingPlatform>()->isDestroyingOnPathEnd = true;
    // Eight frames make only 0.8 of the way of 1, yet the saw is back at 0, since a goal counts as
    // reached a little before its exact place. Five more frames then bring it to 0.5. The platform
    // goes the same way but is destroyed at the end where the saw starts over.
    game.Frames(8); // nobody ever moves backwards
    EXPECT_NEAR(saw->Position().x, 0, 0.01f);
    EXPECT_FALSE(platform);
    game.Frames(5);
    EXPECT_NEAR(saw->Position().x, 0.5f, 0.01f);
}

TEST_F(PathsTest, AFollowerCanBeginWhereItStands) {
    const Ref<FollowPath> follower = Follower(Path(MoveType::OneDirection, {{0, 0}, {0, 9}}), 6);
    // The follower keeps its place and makes for the goal {0, 9} from there: ten frames take it
    // from x 5 to 4. The start point remains the first of the path.
    follower->hasInitialPosition = true;
    follower->SetPosition({5, 9});
    game.Frames(10);
    EXPECT_NEAR(follower->Position().x, 4, 0.01f);
    EXPECT_EQ(follower->StartPoint, Vec3(0, 0));
}

TEST_F(PathsTest, HardRoomsHaveFastFollowers) {
    struct Case {
        float difficulty, speed;
    };
    // Speed rises in a line from 70 percent at difficulty 0 to the full value at 1, so 0.5 gives
    // 10 * 0.85 = 8.5. A negative difficulty gets the lowest speed.
    for (const Case& c : {Case{-1, 7}, Case{0.5f, 8.5f}, Case{1, 10}}) {
        const Ref<SceneObject> part = SceneObject::Make("Variant");
        part->AddComponent<ChooseVariant>()->chosenDifficulty = c.difficulty;
        const Ref<FollowPath> follower = Follower(Path(MoveType::TwoDirection, {{0, 0}, {99, 0}}), 10);
        // The follower has to hang below the variant before its first frame, because the changed
        // speed is expected right after it.
        follower->Object().SetParent(part);
        game.Frames(1);
        EXPECT_FLOAT_EQ(follower->Speed, c.speed) << c.difficulty;
    }
}

TEST_F(PathsTest, PathsThatLeadNowhereStopNobody) {
    // Both points coincide, so no step ever uses up the distance of a frame. A follower that went
    // on until it was used up would never leave the frame.
    const Ref<FollowPath> coinciding = Follower(Path(MoveType::OneDirection, {{3, 3}, {3, 3}}), 100);
    const Ref<FollowPath> exact = Follower(Path(MoveType::TwoDirection, {{0, 0}, {1, 0}}), 6);
    // Without any tolerance the turn happens exactly at 1: of the 1.4 units in 14 frames, 1 leads
    // out and 0.4 back.
    exact->MaxDistanceToGoal = 0;
    const Ref<FollowPath> still = Follower(Path(MoveType::TwoDirection, {}), 6);
    still->SetPosition({7, 7});
    game.Frames(14);
    EXPECT_EQ(coinciding->Position(), Vec3(3, 3));
    EXPECT_NEAR(exact->Position().x, 0.6f, 0.01f); // on its way back
    EXPECT_EQ(still->Position(), Vec3(7, 7));
}

TEST_F(PathsTest, ASuccessorGoesOnWhereTheOtherOneWas) {
    const Ref<FollowPath> first = Follower(Path(MoveType::TwoDirection, {{0, 0}, {1, 0}, {1, 9}}), 6);
    game.Frames(15);
    const Ref<FollowPath> second = SceneObject::Make("Other")->AddComponent<FollowPath>();
    second->SetPosition(first->Position());
    // The values are read from the first follower, so it may only be destroyed afterwards. It has
    // gone 1 across and about 0.5 up, and another 1.5 units bring the second one to about {1, 2}.
    // The wide tolerance allows for the corner.
    second->GetCopiedValues(*first);
    Destroy(first->Object());
    game.Frames(15);
    EXPECT_NEAR(second->Position().x, 1, 0.2f);
    EXPECT_NEAR(second->Position().y, 2, 0.2f);
}

TEST_F(PathsTest, AWalkerShowsWhereItGoesAndStopsWhenItIsThere) {
    const auto tank = Follower<FollowPathWithMovingAnimation>(Path(MoveType::TwoDirection, {{0, 0}, {-1, 0}}), 6);
    tank->animator = tank->Object().AddComponent<Animator>();
    // The direction starts at 1, so the 0 expected for a walk to the left must have been set by
    // the walker.
    tank->animator->controller = AnimatorController::Add(Json::parse(
        R"({"animator": "Tank", "parameters": {"Move": false, "MovingDirection": 1}, "states": {"Idle": {}}})"));
    game.Frames(3);
    EXPECT_TRUE(tank->animator->GetBool("Move"));
    EXPECT_EQ(tank->animator->GetInt("MovingDirection"), 0);
    // Cleared so that the stop comes from a target reached after this. Twenty frames are worth 2
    // units, enough to reach -1 and go far back again, so standing near -1 means that it really
    // stopped.
    tank->isOnTarget = false;
    tank->isGoingToStopOnTarget = true;
    game.Frames(20);
    EXPECT_FALSE(tank->animator->GetBool("Move"));
    EXPECT_NEAR(tank->Position().x, -1, 0.2f);
}
}
