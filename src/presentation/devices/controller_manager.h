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
    bool IsMouseLeft() const { return lastMouseMovementTime > 1.5f; } // then only the keys say where the hero is going

    // Returns true for a pressed button or a fully pushed stick. Smaller stick values are ignored, because sticks
    // drift.
    static bool IsActivityFromJoystick(const Controller& joystick);
    void CheckMainInputDevice();

    void Start() override;
    void Update() override {
        CheckMainInputDevice();
        GiveOutNewPads();
        NoteLostPads();
        TakeUpSpare();
        LendKeys();
    }

private:
    void UpdateAim(PlatformerCharacter2D& hero) const;
    void ShowCursor();
    void GiveOutNewPads(); // to who has no device
    void NoteLostPads();   // those that were played with
    void TakeUpSpare() const;
    void LendKeys(); // of who doesn't play at the moment to a friend without a device

    bool isCursorShown_ = true, isCrosshair_ = false;
    std::vector<Ref<Controller>> pads_;
    Ref<Controller> newest_;
    double newestCame_ = 0;
    Ref<PlatformerCharacter2D> lender_;
    struct Played {
        Ref<Controller> device;
        bool isPad = false, misses = false; // it says also when the pad is gone, and until he takes up another device
    };
    std::array<Played, 2> lastPlayedWith_; // by hero
};
