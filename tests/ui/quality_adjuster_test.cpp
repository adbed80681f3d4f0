/*
 * Checks that the speed is the frame rate divided by the screen's refresh rate, which counts as 60
 * at most, times 60.
 */
#include "ui/options/quality_adjuster.h"

#include "engine/engine.h"
#include "screen.h"

#include <gtest/gtest.h>

namespace {
TEST(QualityAdjusterTest, AGameThatKeepsUpWithItsScreenIsAsFastAsItGets) {
    Engine::Start({.width = 100, .height = 60, .window = true, .seed = 1});
    struct {
        int refreshRate;
        // On a 50 Hz screen 40 frames give 40 / 50 * 60 = 48.
        float framesPerSecond, speed;
    } cases[] = {{60, 60, 60}, {50, 50, 60}, {50, 40, 48}, {144, 60, 60}};
    for (const auto& c : cases) {
        screen::refreshRate = c.refreshRate;
        QualityAdjuster::CurrentFPS = c.framesPerSecond;
        EXPECT_FLOAT_EQ(QualityAdjuster::Speed(), c.speed) << c.refreshRate;
    }
    // These values outlive the test, so they are put back.
    screen::refreshRate = 0;
    QualityAdjuster::CurrentFPS = 60;
    Engine::Stop();
}
}
