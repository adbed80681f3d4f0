#include "world/rooms/enemy_swaps.h"

#include "common/odds.h"
#include "engine/log.h"

namespace enemy_swaps {
using enum DamageSource;

constexpr int kMostRerolls = 100;

// Turrets that may replace each other. Each line is another way of mounting them.
struct TurretKinds {
    DamageSource plain, acid, rocket;
};
constexpr TurretKinds kTurrets[] = {
    {W02WallTurret, W02AcidWallTurret, W02RocketWallTurret},
    {W02WallTurretLeft, W02AcidWallTurretLeft, W02RocketWallTurretLeft},
    {W02WallTurretRight, W02AcidWallTurretRight, W02RocketWallTurretRight},
    {W02WallTurretMoving, W02AcidWallTurretMoving, W02RocketWallTurretMoving},
};

// Returns how likely each of kStockKinds is on that page. Those of other books have 0.
std::vector<int> OddsOfStockKinds(int worldIndex, int page) {
    const int column = std::clamp(page, 0, 2); // the boss's page is like the one before
    std::vector<int> odds;
    for (const StockKind& stock : kStockKinds)
        odds.push_back(stock.worldIndex == worldIndex ? stock.weights[column] : 0);
    return odds;
}

// Spider bots drop from hatches of their own.
bool MayWaitInDoor(DamageSource kind) {
    return kind != W02SpiderBot;
}

// Returns one of the kinds that fill the book's rooms (kStockKinds), by chance. One that can't wait in a door is rolled
// again there, but comes all the same after a hundred rolls. In a book without such kinds `drawn` stays, with which the
// room was drawn.
DamageSource RollStockKind(DamageSource drawn, int worldIndex, int page, bool isInDoor) {
    const std::vector<int> odds = OddsOfStockKinds(worldIndex, page);
    int picked = GameplayTools::ChooseFromOddsTable(odds);
    const bool hasStock = picked >= 0;
    if (!hasStock) return drawn;
    for (int reroll = 1; reroll <= kMostRerolls; ++reroll) {
        const bool fits = !isInDoor || MayWaitInDoor(kStockKinds[picked].kind);
        if (fits) break;
        Log(reroll);
        picked = GameplayTools::ChooseFromOddsTable(odds);
    }
    return kStockKinds[picked].kind;
}

// Three of ten elite skeletons stay what they are. The others become one of two stronger kinds.
DamageSource RollEliteSkeleton() {
    const bool becomesOther = Rolls(70);
    if (!becomesOther) return SkeletonElite;
    const bool becomesSecond = Rolls(50);
    return becomesSecond ? SkeletonElite02 : SkeletonElite03;
}

// Acid comes from the second page on, rockets from the third.
DamageSource RollTurret(const TurretKinds& kinds, int page) {
    const bool rollsAcid = Rolls(50);
    if (rollsAcid && page >= 1) return kinds.acid;
    const bool rollsRocket = Rolls(50);
    if (rollsRocket && page >= 2) return kinds.rocket;
    return kinds.plain;
}
}

// Rolls who comes in place of an enemy of that kind. Plain enemies become others of their book, and some strong ones
// another strong one. All others stay what they are.
DamageSource RollReplacement(DamageSource kind, int worldIndex, int page, bool isInDoor) {
    using namespace enemy_swaps;
    const bool isPlainest = kind == Skeleton01 || kind == W02Soldier01;
    if (isPlainest) return RollStockKind(kind, worldIndex, page, isInDoor);
    if (kind == SkeletonElite) return RollEliteSkeleton();
    if (kind == W02AcidSolider) return Rolls(50) ? W02HeavyGunner : W02AcidSolider;
    for (const TurretKinds& kinds : kTurrets)
        if (kind == kinds.plain) return RollTurret(kinds, page);
    return kind;
}
