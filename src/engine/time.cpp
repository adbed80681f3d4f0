#include "engine/time.h"

#include "engine/math.h"

namespace {
struct Clocks {
    float delta = 0, unscaledDelta = 0, fixedDelta = 1 / 60.f, scale = 1;
    float carried = 0; // game time that the fixed steps have not covered yet; negative when they ran ahead
    double now = 0, gameNow = 0;
    int frame = 0;
} clocks;
}

namespace Time {
float Delta() {
    return clocks.delta;
}
bool IsPaused() {
    return Delta() == 0;
}
float UnscaledDelta() {
    return clocks.unscaledDelta;
}
double Now() {
    return clocks.now;
}
double GameNow() {
    return clocks.gameNow;
}
float FixedDelta() {
    return clocks.fixedDelta;
}
int Frame() {
    return clocks.frame;
}
float Scale() {
    return clocks.scale;
}
void SetScale(float scale) {
    clocks.scale = std::max(scale, 0.f);
}
void SetFixedDelta(float seconds) {
    clocks.fixedDelta = std::max(seconds, 1e-4f);
}

// Moves the clocks on. Returns how many fixed steps this frame has: none during a pause.
int BeginFrame(float seconds) {
    ++clocks.frame;
    clocks.unscaledDelta = std::clamp(seconds, 0.f, kLongestFrame);
    clocks.delta = clocks.unscaledDelta * clocks.scale;
    clocks.now += clocks.unscaledDelta;
    clocks.gameNow += clocks.delta;
    if (IsPaused()) return 0;
    // Rounding to the nearest count keeps one step a frame when both have nearly the same length.
    clocks.carried += clocks.delta;
    const int steps = std::max(0, Round(clocks.carried / clocks.fixedDelta));
    clocks.carried -= float(steps) * clocks.fixedDelta;
    return steps;
}

void Reset() {
    clocks = {};
}
}
