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

// Returns one of the book's stock kinds by their weights, or `drawn`, the enemy that the room was drawn with, in a book
// that has none.
DamageSource RollStockKind(DamageSource drawn, int worldIndex, int page, bool isInDoor) {
    std::vector<int> odds;
    for (const StockKind& stock : kStockKinds) {
        const bool isOfBook = stock.worldIndex == worldIndex;
        odds.push_back(isOfBook ? stock.weights[std::clamp(page, 0, 2)] : 0);
    }
    for (int attempt = 1;; ++attempt) {
        const int picked = GameplayTools::ChooseFromOddsTable(odds);
        if (picked < 0) return drawn;
        const DamageSource kind = kStockKinds[picked].kind;
        const bool fits = !isInDoor || kind != W02SpiderBot;
        if (fits || attempt > kMostRerolls) return kind;
        Log(attempt);
    }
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

// Plain enemies become others of their book, and some strong ones another strong one.
DamageSource RollReplacement(DamageSource kind, int worldIndex, int page, bool isInDoor) {
    using namespace enemy_swaps;
    const bool isPlainest = kind == Skeleton01 || kind == W02Soldier01;
    if (isPlainest) return RollStockKind(kind, worldIndex, page, isInDoor);
    if (kind == SkeletonElite && Rolls(70)) return Rolls(50) ? SkeletonElite02 : SkeletonElite03;
    if (kind == W02AcidSolider && Rolls(50)) return W02HeavyGunner;
    for (const TurretKinds& kinds : kTurrets)
        if (kind == kinds.plain) return RollTurret(kinds, page);
    return kind;
}
