#pragma once
#include "engine/input/controller.h"
#include "engine/objects/component.h"

class PlatformerCharacter2D;

// Tracks which device each player is using, to decide whether a hero aims with a stick or the mouse, and whether the
// cursor is shown.
class ControllerManager : public Component {
public:
    Vec2 previousMousePosition;
    float lastMouseMovementTime = 999; // seconds since it moved, pause or not; a finger counts as a mouse here

    // Returns true for a pressed button or a fully pushed stick. Smaller stick values are ignored, because sticks
    // drift.
    static bool IsActivityFromJoystick(const Controller& joystick);
    void CheckMainInputDevice();

    void Start() override;
    void Update() override {
        CheckMainInputDevice();
        FollowPads();
    }

private:
    void UpdateAim(PlatformerCharacter2D& hero) const;
    void ShowCursor();
    void FollowPads(); // a new one goes to who has no device; one that was played with is missed

    bool isCursorShown_ = true;
    std::vector<Ref<Controller>> pads_;
    // What each hero was last played with, and whether that was a pad, which it says also when the pad is gone.
    std::array<std::pair<Ref<Controller>, bool>, 2> lastPlayedWith_;
    // The pad that a hero without a device has got, until his own comes back.
    std::pair<Ref<Controller>, Ref<PlatformerCharacter2D>> borrowed_;
};
