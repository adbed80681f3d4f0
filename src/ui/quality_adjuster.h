#pragma once

// Measures how smoothly the game runs.
// TODO: lowering the quality settings when the frame rate is low.
namespace QualityAdjuster {
inline float CurrentFPS = 60;
void CountFPS(); // once a frame
}
