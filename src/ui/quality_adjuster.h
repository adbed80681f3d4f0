#pragma once
#include "engine/objects/ref.h"

class DisableOnLowGraphicQuality;

// Measures how smoothly the game runs.
// TODO: lowering the quality settings when the frame rate is low.
namespace QualityAdjuster {
inline float CurrentFPS = 60;
void CountFPS(); // once a frame
// TODO: lowering the quality on a slow machine, as a room is entered.
inline void CheckAutoAdjustment(bool) {}
inline Ref<DisableOnLowGraphicQuality> backgroundElement; // the switch of the backdrop that all rooms share
void RefreshBackground();
}
