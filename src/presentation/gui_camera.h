#pragma once
#include "engine/objects/component.h"

// Draws what lies over the picture: blood on the glass, the frame of a running super power.
class GuiCamera : public Component {
public:
    void ResetCameraEffects() {}
};
