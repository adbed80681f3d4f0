#pragma once
#include "engine/objects/component.h"

class Controller;
class PlatformerCharacter2D;
class SuperPower;
class TimeManager;
class UIRoot;

// Reads one player's input and passes it to the hero. A remote hero's input comes from the record that the other device
// sends.
class Platformer2DUserControl : public Component {
public:
    // One frame of one hero's input, as it goes to the other device.
    struct PlayerInput {
        bool jumpInput = false, crouch = false;
        float horizontalMovement = 0;
        bool dashInput = false, shoot = false, reload = false, melee = false;
        bool usedWeaponSlot = false; // the gun of the second slot is in hand
        bool superpower = false, grenade = false;
        bool wasProcessed = false; // the hero has acted on it
        bool use = false, useHold = false;
        Vec2 aimDirection;
        bool isAimOfThrow = false; // it belongs to a press that the other device has yet to get

        // A hand is moved once for these. The others are held, or the hero's position tells of them.
        bool HasOneTimePress() const { return melee || reload || superpower || grenade; }
        void Clear(); // keeps the continuous values: movement, aim and weapon slot
    };

    Ref<PlatformerCharacter2D> character;
    bool jump = false, fall = false, jumpCancel = false; // asked for in this frame
    bool jetpack = false;                                // the jump is held
    bool crouch = false, wasCrouch = false;
    Ref<TimeManager> timeManager;
    float jumpCancelCount = 0; // a rise is cut short once
    bool wasStompInput = false, wasJumpInput = false, wasDashInput = false;
    bool wasDashing = false;
    float timeOnOneWayCollision = 0; // seconds spent on a one-way floor
    bool hasEverChangedWeapon = false;
    bool enteringLevelBlockStomp = false; // set while entering a room from below
    float timeSinceMouseMoved = 0;
    float horizontalMovement = 0;              // -1, 0 or 1
    Ref<Controller> usualDevice;               // moves the hero
    float leadOfUsualDevice = 0;               // seconds for which it has moved him longer than others
    float touchscreenChangeDirectionPoint = 0; // follows the thumb, so that reversing is always a short move
    bool isLeftTouchRegionPressed = false;
    PlayerInput playerInput;
    bool uiBlockJump = false; // keeps the press that closed a window from jumping
    float queuedJumpTime = 0; // buffers a jump pressed just before landing
    Vec2 previousMousePosition;

    bool IsStompInput() const { return isStompInput; }
    bool PressesUse() const; // both also know what the hero of another device does
    bool HoldsUse() const;
    void LevelStart();        // disables the component outside rooms
    void AssignTouchRegion(); // for the touch controls, once they are there
    void LeftTouchRegionPressed() { isLeftTouchRegionPressed = true; }
    void LeftTouchRegionReleased() { isLeftTouchRegionPressed = false; }
    void UnBlockJumpInput(bool jumpInput) { uiBlockJump = uiBlockJump && jumpInput; }
    OPERATIONS(LeftTouchRegionPressed, LeftTouchRegionReleased, UnBlockJumpInput)

    void Created() override;
    void Start() override;
    void Enabled() override { isLeftTouchRegionPressed = false; }
    void Update() override;
    void LateUpdate() override;

private:
    // The steps of a frame.
    void SwapWeaponsIfAsked();
    void ControlHero();
    void FollowButtons();
    bool PressesSwap() const;
    void UseOtherSlot();
    void SwapGuns();
    void ChooseSlotInWindow(const UIRoot& screens);
    void ChooseSlotOfNewGun(bool hasEmptySlot);
    void ReadCrouch();
    bool IsCrouchHeld() const;
    float HeightOfCrouch() const;
    void ReadJump();
    bool IsJumpHeld() const;
    bool IsJumpPressed(bool isHeld, bool wasHeld) const;
    void NoteHeldJump(bool isHeld);
    void AgeQueuedJump(bool isHeld);
    void NoteTimeOnOneWayFloor();
    bool DropsByCrouch() const;
    void ChooseJumpOrDrop(bool isJumpPressed);
    bool DropsByJumpButton() const;
    void CutRiseShort();
    void TakeBackJump(bool wasHeld);
    void StompIfAsked();
    bool CanStomp() const;
    void Stomp();
    void NoteUse();
    void UsePowers();
    void RepeatFriendsPowers();
    Ref<SuperPower> PowerAt(size_t slot) const;
    bool UseByButton(const Ref<SuperPower>& power, const char* button);
    void KeepImmortalsAlive() const;
    void ProcessInput();

    // The steps of ProcessInput.
    void ReadDirection();
    float ReadSide();
    void MoveRestToward(float thumb);
    void ForgetMovement();
    void NoteDevice(const Ref<Controller>& device);
    void ChooseDashDirection();
    void SteerDash(int side);
    void RoundMovement();
    void MoveHero();
    bool ReadDash();
    void StartOrStopDash(bool isDashInput);
    bool CanDash() const;
    bool StaysOnGround() const;
    bool HasDashLeft() const;
    void ShiftTime();

    bool isStompInput = false;
};
