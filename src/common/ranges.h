#pragma once
#include "engine/log.h"

// Throws for a number from another device or from a file that is out of range, or is no number.
template <class Number> void CheckRange(std::string_view what, Number value, Number least, Number most) {
    if (!(value >= least && value <= most)) throw GameError(Join(what, " out of range: ", value));
}
