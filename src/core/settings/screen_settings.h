#pragma once
#include "engine/render/renderer.h"

// The window's size, full screen and vertical sync. They belong to this machine, so they are kept in its preferences
// and not in the save file. The size and full screen are fields of GameOptions; a width of 0 means that none was
// chosen.
namespace ScreenSettings {
inline bool wantsVsync = true;            // it is used only while the game is fast enough
inline bool resolutionWasChanged = false; // and isn't applied yet

std::vector<ScreenSize> GetSystemResolution(); // what can be chosen, the smallest first
ScreenSize ChosenSize();
void AcceptResolution();
void SizeFirstWindow(); // before the first picture, so that the window doesn't jump
void Restore();         // reads them into GameOptions
}
