#include "engine/random.h"

namespace {
uint64_t state = 0x9E3779B97F4A7C15;

// Returns the next 32 random bits. The method is known as PCG, XSH-RR.
uint32_t Next() {
    const uint64_t old = state;
    state = old * 6364136223846793005u + 1442695040888963407u;
    const auto mixed = static_cast<uint32_t>(((old >> 18) ^ old) >> 27);
    const auto turn = static_cast<uint32_t>(old >> 59);
    return (mixed >> turn) | (mixed << (-turn & 31)); // turned to the right by so many bits
}
}

void SeedRandom(uint64_t seed) {
    state = seed + 1442695040888963407u;
    Next();
}

int Random(int from, int below) {
    if (below <= from) return from;
    auto range = static_cast<uint64_t>(int64_t(below) - from);
    return static_cast<int>(from + int64_t((uint64_t(Next()) * range) >> 32));
}

float Random(float from, float to) {
    double part = Next() / double(UINT32_MAX);
    return static_cast<float>(from + (double(to) - from) * part);
}

Vec2 RandomDirection() {
    return Rotation(Random(0.f, 360.f)) * Vec2{1, 0};
}

Vec2 RandomInCircle(float radius) {
    return RandomDirection() * (radius * std::sqrt(Random(0.f, 1.f)));
}
