#pragma once
#include "engine/random.h"

// A die with a hundred sides: a part of a percent counts as a whole one, so even the weakest item acts now and then.
inline bool Rolls(double percent) {
    return Random(0, 100) < percent;
}
