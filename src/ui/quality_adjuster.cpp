#include "ui/quality_adjuster.h"

#include "engine/time.h"
#include "presentation/sketch_switches.h"

namespace {
std::array<float, 60> lastFrames; // seconds, the newest last
}

// Over the last second, or over the last 60 frames if these took less.
void QualityAdjuster::CountFPS() {
    std::rotate(lastFrames.begin(), lastFrames.begin() + 1, lastFrames.end());
    lastFrames.back() = Time::UnscaledDelta();
    float sum = 0, count = 0;
    for (size_t i = lastFrames.size(); i-- > 0 && sum <= 1; ++count) sum += lastFrames[i];
    if (sum > 0) CurrentFPS = count / sum;
}

void QualityAdjuster::RefreshBackground() {
    if (backgroundElement) backgroundElement->Update();
}
