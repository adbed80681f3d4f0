/*
 * Builds bare rooms by hand and checks how they read their family from a name, cast openings onto
 * the grid and line up with a neighbour. RoomAt takes measures in cells and turns them into the
 * world units and centre-based offsets that a LevelDescription holds, so the tables below can
 * speak in cells. The last two tests leave rooms aside: one counts the attempts until a tally of
 * enemies is allowed, the other rolls replacements many times and compares their frequency with an
 * expected share.
 */
#include "world/level.h"
#include "world/rooms/enemy_budget.h"
#include "world/rooms/enemy_swaps.h"

#include "engine/random.h"

#include <gtest/gtest.h>

namespace {
struct Gap {
    Direction side;
    Vec2 cells; // from the room's lower left corner
};

Level RoomAt(Vec2 cell, Vec2 cells, std::vector<Gap> gaps, const char* name = "W01_Room_11_00_01") {
    constexpr Vec2 kCell = LevelDescription::LevelSegmentSize;
    LevelDescription description{.name = name, .size = cells * kCell};
    for (const Gap& gap : gaps) {
        description.entrancesDirections.push_back(gap.side);
        // Entrances are kept relative to the room's centre: in a room of {1, 2} cells, a gap at
        // {1, 0.5} becomes {0.5, -0.5} cells.
        description.entrancesPositions.push_back((gap.cells - cells / 2) * kCell);
    }
    Level room(description, (cell + cells / 2) * kCell, cell);
    room.areEntrancesDisabled.resize(gaps.size());
    return room;
}

TEST(LevelGridTest, TheFamilyStandsInTheName) {
    EXPECT_EQ(RoomAt({}, {1, 1}, {}).levelFamily, 1100);
    EXPECT_EQ(RoomAt({}, {1, 1}, {}, "W02_Room_21_07_02").levelFamily, 2107);
    // With a name that doesn't follow the pattern, two rooms of the very same name still get
    // different families.
    for (const char* odd : {"W01_Room_11_16_01_", "Room"})
        EXPECT_NE(RoomAt({}, {1, 1}, {}, odd).levelFamily, RoomAt({}, {1, 1}, {}, odd).levelFamily) << odd;
    Level first = RoomAt({0, 0}, {1, 1}, {});
    // With the flag set, two rooms of family 1100 are refused as neighbours; without it they fit,
    // as neither has an opening to match.
    EXPECT_FALSE(first.AlignsWith(RoomAt({1, 0}, {1, 1}, {}), true));
    EXPECT_TRUE(first.AlignsWith(RoomAt({1, 0}, {1, 1}, {}), false));
}

TEST(LevelGridTest, OpeningsAreCastToHalfCellsButNeverOntoACorner) {
    using enum Direction;
    // The results are grid positions: the room begins at {1, 2}, so {1.96, 0.6} is {2.96, 2.6} and
    // is cast to {3, 2.5}. A gap at {0, 1.9} would round to the corner {1, 4} and is moved back to
    // {1, 3.5}.
    const std::pair<Gap, Vec2> cases[] = {
        {{Right, {1.96f, 0.6f}}, {3, 2.5f}}, {{Left, {0, 0}}, {1, 2.5f}},     {{Left, {0, 1.9f}}, {1, 3.5f}},
        {{Right, {2, 1.1f}}, {3, 3}},        {{Up, {1.4f, 1.9f}}, {2.5f, 4}}, {{Down, {0.1f, 0}}, {1.5f, 2}},
        {{Down, {2, 0}}, {2.5f, 2}},
    };
    for (const auto& [gap, cast] : cases)
        EXPECT_EQ(RoomAt({1, 2}, {2, 2}, {gap}).entrancesCastOntoGridPositions[0], cast) << gap.cells.x << gap.cells.y;
}

TEST(LevelGridTest, ARoomFitsWhenEveryOpeningTowardItsNeighbourMeetsOne) {
    using enum Direction;
    const Level tall = RoomAt({1, 0}, {1, 2}, {{Left, {0, 1}}});
    const Level low = RoomAt({1, 0}, {1, 1}, {{Left, {0, 0.5f}}});
    Level walled = low;
    walled.areEntrancesDisabled[0] = true;
    const struct {
        const char* what;
        Gap gap;
        const Level& neighbour;
        bool fits;
    } cases[] = {
        {"face to face", {Right, {1, 0.5f}}, low, true},
        {"at a walled-up opening", {Right, {1, 0.5f}}, walled, false},
        {"half a cell off", {Right, {1, 0.5f}}, tall, false},
        {"between two rows of a tall room", {Right, {1, 1}}, tall, true},
        {"across the neighbour's corner", {Right, {1, 1.1f}}, low, false},
        {"leading elsewhere", {Right, {1, 1.5f}}, low, true},
    };
    // The room covers heights 0 to 2, but low ends at 1. So an opening at 1.5 asks nothing of low,
    // while one at 1.1 is cast to 1, right on low's corner.
    for (const auto& each : cases)
        EXPECT_EQ(RoomAt({0, 0}, {1, 2}, {each.gap}).AlignsWith(each.neighbour, false), each.fits) << each.what;

    Vec2 arrival;
    EXPECT_TRUE(RoomAt({0, 0}, {1, 1}, {{Right, {1, 0.45f}}}).FindMatchingEntrance(0, low, arrival));
    EXPECT_EQ(arrival, Vec2(35, 13.5f));
}

TEST(LevelGridTest, AnOpeningThatNeverFitsIsWalledUp) {
    Level room = RoomAt({0, 0}, {1, 1}, {{Direction::Right, {1, 0.5f}}});
    const Level blind = RoomAt({1, 0}, {1, 1}, {});
    for (int i = 0; i < 1000; ++i) room.AlignsWith(blind, false);
    EXPECT_FALSE(room.areEntrancesDisabled[0]);
    // The failure after the first thousand is the last one. The order of these two calls matters,
    // since AlignsWith counts its failures in the room.
    EXPECT_FALSE(room.AlignsWith(blind, false));
    EXPECT_TRUE(room.AlignsWith(blind, false));
}

TEST(EnemyBudgetTest, ALayoutMustSuitTheRoomAndLessSoWithEachAttempt) {
    const struct {
        int cells;
        bool isCrowded;
        EnemyBudget::Tally enemies;
        int firstAllowed; // 0: never
    } cases[] = {
        {1, false, {2, 15, 1}, 1}, {1, false, {5, 5, 0}, 0},  {5, false, {5, 5, 0}, 0},
        {2, true, {8, 22, 0}, 1},  {2, true, {9, 9, 0}, 0},   {1, false, {1, 1, 0}, 25},
        {1, false, {0, 0, 0}, 50}, {1, false, {3, 17, 0}, 8}, {1, false, {3, 3, 3}, 10},
    };
    for (const auto& each : cases) {
        const EnemyBudget budget(each.cells, each.isCrowded, false);
        int attempt = 1;
        while (attempt <= 50 && !budget.Allows(each.enemies, attempt)) ++attempt;
        // A tally refused 50 times leaves attempt at 51, which becomes 0; 1 to 50 stay as they
        // are.
        EXPECT_EQ(attempt % 51, each.firstAllowed) << each.cells << " cells, " << each.enemies.count << " enemies";
    }
}

TEST(EnemySwapsTest, LaterPagesBringHarderKinds) {
    using enum DamageSource;
    const struct {
        DamageSource drawn;
        int world, page;
        DamageSource outcome;
        float share;
        bool isInDoor = false;
    } cases[] = {
        {Skeleton01, 0, 0, Skeleton01, 130 / 280.f},
        {Skeleton01, 0, 0, Spider, 0},
        {Skeleton01, 0, 1, WaspElite, 0},
        {Skeleton01, 0, 2, SkeletonFlyingShooter, 100 / 555.f},
        {Skeleton01, 2, 0, Skeleton01, 1},
        {SkeletonElite, 0, 0, SkeletonElite03, 0.35f},
        {W02Soldier01, 1, 0, W02SpiderBot, 60 / 510.f},
        {W02Soldier01, 1, 0, W02SpiderBot, 0, true},
        {W02AcidSolider, 1, 0, W02HeavyGunner, 0.5f},
        {W02WallTurret, 1, 0, W02WallTurret, 1},
        {W02WallTurretLeft, 1, 1, W02AcidWallTurretLeft, 0.5f},
        {W02WallTurretLeft, 1, 1, W02RocketWallTurretLeft, 0},
        {W02WallTurretMoving, 1, 2, W02RocketWallTurretMoving, 0.25f},
    };
    SeedRandom(1);
    for (const auto& each : cases) {
        const int rolls = each.isInDoor ? 100 : 4000; // each further attempt is logged
        int met = 0;
        for (int i = 0; i < rolls; ++i)
            met += RollReplacement(each.drawn, each.world, each.page, each.isInDoor) == each.outcome;
        // A share of 0 tolerates no single hit. For the others, 4000 rolls deviate by about 0.008
        // at a share of 0.5, so 0.03 leaves ample room.
        EXPECT_NEAR(float(met) / float(rolls), each.share, each.share == 0 ? 0 : 0.03f) << NameOf(each.outcome);
    }
}
}
