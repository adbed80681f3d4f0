#pragma once
#include "engine/random.h"

#include <vector>

// Returns true with a chance of `percent`. Fractions are rounded up, so that even the weakest item acts now and then.
inline bool Rolls(double percent) {
    return Random(0, 100) < percent;
}

namespace GameplayTools {
// Picks an entry by its weight; -1 when all of them are 0.
int ChooseFromOddsTable(const std::vector<int>& odds);
}
