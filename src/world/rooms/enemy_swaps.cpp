#include "world/rooms/enemy_swaps.h"

#include "common/odds.h"
#include "engine/log.h"

namespace enemy_swaps {
using enum DamageSource;

constexpr int kMostRerolls = 100;

// Turrets that may replace each other, by how they are mounted.
constexpr struct {
    DamageSource plain, acid, rocket;
} kTurrets[] = {
    {W02WallTurret, W02AcidWallTurret, W02RocketWallTurret},
    {W02WallTurretLeft, W02AcidWallTurretLeft, W02RocketWallTurretLeft},
    {W02WallTurretRight, W02AcidWallTurretRight, W02RocketWallTurretRight},
    {W02WallTurretMoving, W02AcidWallTurretMoving, W02RocketWallTurretMoving},
};

DamageSource RollStockKind(DamageSource kind, int worldIndex, int page, bool isInDoor) {
    std::vector<int> odds;
    for (const auto& stock : kStockKinds)
        odds.push_back(stock.worldIndex == worldIndex ? stock.weights[std::clamp(page, 0, 2)] : 0);
    for (int attempt = 1;; ++attempt) {
        const int picked = GameplayTools::ChooseFromOddsTable(odds);
        if (picked < 0) return kind; // the book has no such table
        const bool fits = !isInDoor || kStockKinds[picked].kind != W02SpiderBot;
        if (fits || attempt > kMostRerolls) return kStockKinds[picked].kind;
        Log(attempt);
    }
}
}

DamageSource RollReplacement(DamageSource kind, int worldIndex, int page, bool isInDoor) {
    using namespace enemy_swaps;
    if (kind == Skeleton01 || kind == W02Soldier01) return RollStockKind(kind, worldIndex, page, isInDoor);
    if (kind == SkeletonElite && Rolls(70)) return Rolls(50) ? SkeletonElite02 : SkeletonElite03;
    if (kind == W02AcidSolider && Rolls(50)) return W02HeavyGunner;
    for (const auto& [plain, acid, rocket] : kTurrets) {
        if (kind != plain) continue;
        if (Rolls(50) && page >= 1) return acid;
        if (Rolls(50) && page >= 2) return rocket;
    }
    return kind;
}
