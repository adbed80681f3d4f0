#pragma once

// Measures how smoothly the game runs.
namespace QualityAdjuster {
inline float CurrentFPS = 60;
void CountFPS(); // once a frame
}
