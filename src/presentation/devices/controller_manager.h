#pragma once
#include "core/device_handover.h"
#include "engine/input/controller.h"
#include "engine/objects/component.h"

class PlatformerCharacter2D;

// Tracks which device each player is using, to decide whether a hero aims with a stick or the mouse, and whether the
// cursor is shown.
class ControllerManager : public Component {
public:
    Vec2 previousMousePosition;
    float lastMouseMovementTime = 999; // seconds since it moved, pause or not; a finger counts as a mouse here
    bool IsMouseLeft() const { return lastMouseMovementTime > 1.5f; } // then only the keys say where the hero is going

    // Returns true for a pressed button or a fully pushed stick. Smaller stick values are ignored, because sticks
    // drift.
    static bool IsActivityFromJoystick(const Controller& joystick);
    void CheckMainInputDevice();

    void Start() override;
    void Update() override {
        CheckMainInputDevice();
        handover_.Update();
    }

private:
    static bool AimsLikeStick(const PlatformerCharacter2D& hero);
    void CountRestOfMouse();
    void ShowCursor();

    bool isCursorShown_ = true, isCrosshair_ = false;
    DeviceHandover handover_;
};
