#include "presentation/devices/ui_controls_customization_panel.h"

#include "common/colors.h"
#include "core/game_master.h"
#include "core/profile/game_data.h"
#include "engine/input/touch_controls.h"
#include "engine/ui/canvas.h"
#include "engine/ui/graphic.h"
#include "engine/ui/ui_events.h"
#include "presentation/devices/android_input.h"
#include "ui/panels/main_menu.h"
#include "ui/widgets/ui_buttons.h"

namespace {
constexpr Vec3 kAway{-520, 0, 0}; // out of the corner where Jump is
constexpr Vec2 kLowerLeft{0, 0}, kUpperLeft{0, 1};

AndroidInput& TouchScreen() {
    return *GameMaster::gm->androidInput;
}

// Moves the prompt "Back" to the upper or the lower left corner, as far from it as it was from the other one.
void MovePromptForBack(Vec2 corner) {
    UiRect& back = *Menu().buttons->LeftButtons.at(0)->GetComponent<UiRect>();
    const Vec2 fromCorner = back.AnchoredPosition();
    const float height = std::abs(fromCorner.y);
    back.SetAnchors(corner, corner);
    back.SetAnchoredPosition({fromCorner.x, corner == kLowerLeft ? height : -height});
}

void MoveResetPrompt(Vec3 way) {
    SceneObject& reset = *Menu().buttons->RightButtons.at(0);
    reset.SetLocalPosition(reset.LocalPosition() + way);
}

void NoteButtonPlaces() {
    AndroidInput& touch = TouchScreen();
    for (size_t i = 0; i < touch.movableButtons.size(); ++i)
        touch.customPositions[i] = touch.movableButtons[i]->Position();
}

bool IsOnPrompt(Vec2 point) {
    const UIButtons& prompts = *Menu().buttons;
    return prompts.CheckScreenPositionCollisionWithButton(point, prompts.LeftButtons.at(0)) ||
           prompts.CheckScreenPositionCollisionWithButton(point, prompts.RightButtons.at(0));
}

// A touch button has one while the editor is open. It shows that the button can be moved, and follows the finger.
class CustomizableMobileButton : public Component, public PressHandler, public DragHandler {
public:
    // Two buttons have no picture in play: they show slots of the HUD, which the menu hides.
    void ShowPicture() {
        Graphic& picture = *GetComponent<Graphic>();
        hadPicture = picture.IsEnabled();
        picture.SetEnabled(true);
        picture.blocksPointer = true;
    }
    void Remove() {
        Tint({});
        Graphic& picture = *GetComponent<Graphic>();
        picture.SetEnabled(hadPicture);
        picture.blocksPointer = false;
        DestroyNow(Ref<Component>(*this));
    }

    void PointerDown(const Pointer&) override { Tint(CommonTools::uiYellowColor); }
    void PointerUp(const Pointer&) override { Tint({}); }
    void Dragged(const Pointer& finger) override {
        if (!IsOnPrompt(finger.position)) Object().SetPosition(TouchScreen().OnScreen(finger.position));
    }
    // In play the buttons are faint.
    void LateUpdate() override { GetComponent<CanvasGroup>()->alpha = 1; }

private:
    void Tint(Color color) {
        for (const Ref<Graphic>& picture : GetComponentsInChildren<Graphic>(kInactiveToo)) picture->tint = color;
    }
    bool hadPicture = true;
};
COMPONENT(CustomizableMobileButton)

void MakeButtonSelectable(SceneObject& button) {
    button.AddComponent<CustomizableMobileButton>()->ShowPicture();
}

void MakeButtonPlayable(const SceneObject& button) {
    if (const Ref<CustomizableMobileButton> handle = button.GetComponent<CustomizableMobileButton>()) handle->Remove();
}

void LetControlsSteer(bool canSteer) {
    for (const Ref<TouchRegion>& region : TouchScreen().GetComponentsInChildren<TouchRegion>(kInactiveToo))
        region->SetEnabled(canSteer);
}

// Shows all controls (`editMode`) and lets the player drag the buttons about. Meanwhile nothing steers his hero.
void BeginArranging() {
    TouchScreen().editMode = true;
    LetControlsSteer(false);
    for (const Ref<SceneObject>& button : TouchScreen().movableButtons) MakeButtonSelectable(*button);
}

// The controls work again. If nobody plays on the screen (`mobileView`), they were shown only for arranging, and go.
void EndArranging() {
    AndroidInput& touch = TouchScreen();
    touch.editMode = false;
    LetControlsSteer(true);
    for (const Ref<SceneObject>& button : touch.movableButtons) MakeButtonPlayable(*button);
    if (touch.mobileView) return;
    for (const Ref<SceneObject>& control : touch.childs) control->SetActive(false);
}
}

void UIControlsCustomizationPanel::UseSavedValues() {
    TouchScreen().PlaceButtons(TouchScreen().customPositions);
}

void UIControlsCustomizationPanel::ResetDefaultPosition() {
    TouchScreen().PlaceButtons(TouchScreen().defaultPositions);
}

void UIControlsCustomizationPanel::SetCustomValuesToDefault() {
    TouchScreen().customPositions = TouchScreen().defaultPositions;
}

// Lets the player move the touch buttons. Those for the thumbs are in the lower corners, so the prompts leave these.
void UIControlsCustomizationPanel::Enabled() {
    UIButtons& prompts = *Menu().buttons;
    Menu().ShowHowToGoBack(*this, [this] { Menu().Back(Object()); });
    prompts.Offer(*prompts.RightButtons.at(0), Prompt::ResetDefaults, *this, ResetDefaultPosition);
    MovePromptForBack(kUpperLeft);
    MoveResetPrompt(kAway);
    BeginArranging();
}

// Notes all the time where the buttons are: the window may be closed at any moment, and their places are stored then.
void UIControlsCustomizationPanel::Update() {
    const bool haveButtonsSettled = TouchScreen().IsMeasured(); // not just after a change of the window
    if (haveButtonsSettled) NoteButtonPlaces();
    if (MainMenu::WasCancelPressed()) return Menu().Back(Object());
    if (GameMaster::GetButtonDown("MenuAdditionalAction")) ResetDefaultPosition();
}

// The player leaves the panel: the controls work again, and their places are stored.
void UIControlsCustomizationPanel::Disabled() {
    const bool isProgramEnding = !GameMaster::gm || !GameMaster::gm->androidInput;
    if (isProgramEnding) return;
    MovePromptForBack(kLowerLeft);
    MoveResetPrompt(-kAway); // back into its corner
    EndArranging();
    GameData::FindInstance()->StoreKeepingRun();
}
COMPONENT(UIControlsCustomizationPanel)
