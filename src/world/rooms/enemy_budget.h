#pragma once
#include "engine/math.h"

// How many enemies a room's layout should have, and how dangerous they may be together. Each attempt asks for a little
// less, so that the search for a layout ends.
struct EnemyBudget {
    struct Tally {
        int count = 0, threat = 0, invisible = 0;
    };

    float sizeThreatModifier = 1;
    int target = 2; // enemies; up to twice as many will do

    EnemyBudget(int cells, bool isCrowded, bool isForTrailer) {
        constexpr float kByCells[] = {1, 1, 1.5f, 2, 2.5f, 1, 3};
        if (cells >= 0 && cells < int(std::size(kByCells))) sizeThreatModifier = kByCells[cells];
        target = Round((isCrowded ? 3.f : 2.f) * sizeThreatModifier);
        if (isForTrailer) target = target * 3 / 2;
    }

    // Attempts count from 1.
    int MaxThreat(int attempt) const { return attempt / 4 + int(sizeThreatModifier * 15); }
    bool Allows(const Tally& enemies, int attempt) const {
        const float fewest = float(target) * (1 - float(attempt) / 50);
        return float(enemies.count) >= fewest && enemies.count <= 2 * target && enemies.threat <= MaxThreat(attempt) &&
               enemies.invisible <= enemies.count / 2 + attempt / 5;
    }
};
