#pragma once
#include "engine/math.h"

#include <cstdint>

// All chance in the game comes from this one generator, so that a seed repeats a run.
void SeedRandom(uint64_t seed);

int Random(int from, int below);    // excludes `below`; returns `from` when the range is empty
float Random(float from, float to); // both ends included
Vec2 RandomDirection();             // length 1
Vec2 RandomInCircle(float radius = 1);

template <class List> auto& RandomOf(List& list) {
    return list.at(static_cast<size_t>(Random(0, int(list.size()))));
}
