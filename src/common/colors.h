#pragma once
#include "engine/math.h"

// The colours that ink, warnings and each of the two players have everywhere.
namespace CommonTools {
constexpr Color Rgb(int r, int g, int b) {
    return {float(r) / 255, float(g) / 255, float(b) / 255, 1};
}
constexpr Color inkColor = Rgb(205, 165, 248), uiYellowColor = Rgb(255, 150, 0), uiDarkGreen = Rgb(0, 126, 0),
                player1CoopColor = Rgb(255, 174, 0), player2CoopColor = Rgb(84, 195, 0);
}
