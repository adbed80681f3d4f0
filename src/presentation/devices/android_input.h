#pragma once
#include "engine/objects/component.h"

class InGameUI;

// The sticks and buttons on a touch screen. They appear when the screen is touched and disappear when another device is
// used. While they are shown, the counters of the super power and the grenades are on their buttons.
class AndroidInput : public Component {
public:
    CLASS_ENUM(Device_Type, Tablet, Phone)
    // The buttons that the player may move. The names are used in save files.
    CLASS_ENUM(MovableButton, Map, Grenade, SuperPower, Melee, Use, Jump, SwapWeapon, Menu, NumButtons)
    template <class T> using ByButton = std::array<T, Index(MovableButton::NumButtons)>;
    using Objects = std::vector<Ref<SceneObject>>;

    Ref<SceneObject> leftJoystick, rightJoystick, dashButton;
    ByButton<Ref<SceneObject>> movableButtons;
    ByButton<Vec2> defaultPositions, customPositions;          // in pixels: at first, and where the player wants them
    Vec2 screenSize;                                           // the screen size that those positions refer to
    Objects grenadeIconObjects, superPowerIconObjects;         // by hero: the counters on the buttons
    Objects originalSuperpowerParents, originalGrenadeParents; // by hero: those of the HUD
    int displayedPlayerIdx = 0;                                // whose counters are on the buttons
    Objects childs;                                            // all controls
    bool mobileView = false;                                   // the controls are shown
    bool useButtonActive = false;                              // there is something to use
    bool editMode = false;                                     // the player is rearranging the buttons
    FIELDS(leftJoystick, rightJoystick, dashButton, movableButtons, grenadeIconObjects, superPowerIconObjects)

    bool IsMeasured() const; // false from a change of the window until the buttons have found their places in it
    void AssignTouchScreenUIButtonIcons();
    void AssignOriginalButtonIcons();
    void SetDisplayedPlayer();

    void PlaceButtons(const ByButton<Vec2>& places) const;
    // Adapts places that were chosen on a screen of that size. Each button stays as far from its corner.
    void AdaptCustomPositions(Vec2 formerScreen);
    Vec2 OnScreen(Vec2 place) const; // a button off the screen could never be pressed or fetched back

    static void OfferUseButton(bool isOffered); // does nothing without a touch screen; the last word counts

    static float DeviceDiagonalSizeInInches();
    static Device_Type GetDeviceType();
    static Device_Type DeviceTypeOf(Vec2 pixels, float inches);

    void Created() override;
    void Start() override;
    void Update() override;

private:
    const Ref<SceneObject>& Movable(MovableButton button) const { return movableButtons[Index(button)]; }
    void NoteUsualPlaces();
    void SetMobileView(bool isOn);
    void ShowWhatIsOfUse();
    void DimControls() const;
    void FitButtonsToWindow();
    void MoveButtonsToNewScreen(Vec2 size);
    void PlaceButtonsAsInLayout();
    ByButton<Vec3> usualPlaces_; // of the buttons in the layout
};
