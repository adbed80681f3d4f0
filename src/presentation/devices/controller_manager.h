#pragma once
#include "engine/input/controller.h"
#include "engine/objects/component.h"

class PlatformerCharacter2D;

// Follows the devices in the players' hands, live: whether a hero aims with a stick or with the mouse, and whether
// there is a cursor.
class ControllerManager : public Component {
public:
    Vec2 previousMousePosition;
    float lastMouseMovementTime = 999; // seconds since it moved, pause or not; a finger counts as a mouse here

    // Somebody pushes a stick all the way or presses a button; a stick at rest is never quite still.
    static bool IsActivityFromJoystick(const Controller& joystick);
    void CheckMainInputDevice();

    void Start() override;
    void Update() override { CheckMainInputDevice(); }

private:
    void UpdateAim(PlatformerCharacter2D& hero) const;
    void ShowCursor();

    bool isCursorShown_ = true;
};
