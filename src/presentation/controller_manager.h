#pragma once
#include "engine/input/controller.h"
#include "engine/objects/component.h"

// Watches which devices the players use.
class ControllerManager : public Component {
public:
    // Somebody pushes a stick all the way or presses a button; a stick at rest is never quite still.
    static bool IsActivityFromJoystick(const Controller& joystick);
    // Each hero aims as its player's last device does: with a stick, or with the mouse.
    void CheckMainInputDevice();

    void Update() override { CheckMainInputDevice(); }
};
