#pragma once
#include "engine/objects/ref.h"

class DisableOnLowGraphicQuality;

// Measures how smoothly the game runs. Of the graphic elements that the player has left on "Auto", it switches one
// after the other off while the game is slow, and on again while it is fast.
namespace QualityAdjuster {
inline float CurrentFPS = 60;
inline bool hasFocus = true;
inline Ref<DisableOnLowGraphicQuality> backgroundElement; // the switch of the backdrop that all rooms share

// The frame rate, but each frame counts for more where 60 can't be shown, on a screen of 50 Hz or because the player
// limits the game to 30: that machine isn't slow.
float Speed();
void CountFPS();                                // once a frame
void CheckAutoAdjustment(bool withBackgrounds); // the backdrop changes only as a room is entered
void RefreshBackground();
}
