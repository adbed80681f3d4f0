#pragma once
#include "engine/random.h"

// Returns true with a chance of `percent`. Fractions are rounded up, so that even the weakest item acts now and then.
inline bool Rolls(double percent) {
    return Random(0, 100) < percent;
}
