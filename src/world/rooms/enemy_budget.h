#pragma once
#include "engine/math.h"

// How many enemies a room's layout should have, and how dangerous they may be together. Each attempt asks for a little
// less, so that the search for a layout ends.
struct EnemyBudget {
    // The enemies of one layout.
    struct Tally {
        int count = 0, threat = 0, invisible = 0;
    };

    float sizeThreatModifier = 1;
    int target = 2; // enemies; up to twice as many will do

    // `cells` is how large the room is.
    EnemyBudget(int cells, bool isCrowded, bool isForTrailer) {
        constexpr float kByCells[] = {1, 1, 1.5f, 2, 2.5f, 1, 3};
        const bool isListed = cells >= 0 && cells < int(std::size(kByCells));
        if (isListed) sizeThreatModifier = kByCells[cells];
        const float inOneCell = isCrowded ? 3 : 2;
        target = Round(inOneCell * sizeThreatModifier);
        if (isForTrailer) target = target * 3 / 2;
    }

    // Attempts count from 1.
    int MaxThreat(int attempt) const { return attempt / 4 + int(sizeThreatModifier * 15); }
    bool Allows(const Tally& enemies, int attempt) const {
        const float fewest = float(target) * (1 - float(attempt) / 50);
        const bool isNumberRight = float(enemies.count) >= fewest && enemies.count <= 2 * target;
        const int mostInvisible = enemies.count / 2 + attempt / 5;
        return isNumberRight && enemies.threat <= MaxThreat(attempt) && enemies.invisible <= mostInvisible;
    }
};
