#include "presentation/devices/ui_controls_customization_panel.h"

#include "common/colors.h"
#include "core/game_master.h"
#include "core/profile/game_data.h"
#include "engine/input/input.h"
#include "engine/input/touch_controls.h"
#include "engine/ui/canvas.h"
#include "engine/ui/event_system.h"
#include "engine/ui/graphic.h"
#include "presentation/devices/android_input.h"
#include "ui/panels/main_menu.h"
#include "ui/widgets/ui_buttons.h"

namespace {
constexpr Vec3 kAway{-520, 0, 0}; // out of the corner where Jump is

AndroidInput& TouchScreen() {
    return *GameMaster::gm->androidInput;
}

void PlaceButtons(const AndroidInput::ByButton<Vec2>& places) {
    for (size_t i = 0; i < places.size(); ++i)
        if (const Ref<SceneObject>& button = TouchScreen().movableButtons[i])
            button->SetPosition(TouchScreen().OnScreen(places[i]));
}

bool IsOnPrompt(Vec2 point) {
    const UIButtons& prompts = *Menu().buttons;
    return prompts.CheckScreenPositionCollisionWithButton(point, prompts.LeftButtons.at(0)) ||
           prompts.CheckScreenPositionCollisionWithButton(point, prompts.RightButtons.at(0));
}

// The band around a prompt keeps buttons out, but one that stands there can still be fetched.
bool IsForPrompt(Vec2 press) {
    const Ref<SceneObject> hit = EventSystem::HitAt(press);
    return hit && hit->GetComponentInParent<UIButtons>();
}

// A touch button has one while the editor is open. It shows that the button can be moved, and drags it once selected.
class CustomizableMobileButton : public Component {
public:
    void SetSelected(bool isOn) {
        isSelected = isOn;
        for (const Ref<Graphic>& picture : GetComponentsInChildren<Graphic>(true))
            picture->tint = isOn ? CommonTools::uiYellowColor : Color();
    }

    // Two buttons have no picture in play: they show slots of the HUD, which the menu hides.
    void ShowPicture() {
        hadPicture = GetComponent<Graphic>()->IsEnabled();
        GetComponent<Graphic>()->SetEnabled(true);
    }
    void Remove() {
        SetSelected(false);
        GetComponent<Graphic>()->SetEnabled(hadPicture);
        DestroyNow(Ref<Component>(*this));
    }

    void Update() override {
        if (isSelected && !Input::IsPointerHeld()) SetSelected(false);
        if (isSelected && !IsOnPrompt(Input::Pointer())) Object().SetPosition(TouchScreen().OnScreen(Input::Pointer()));
    }
    // In play the buttons are faint.
    void LateUpdate() override { GetComponent<CanvasGroup>()->alpha = 1; }

private:
    bool isSelected = false; // it is being dragged
    bool hadPicture = true;
};
COMPONENT(CustomizableMobileButton)

void MakeButtonSelectable(SceneObject& button) {
    button.AddComponent<CustomizableMobileButton>()->ShowPicture();
}

void MakeButtonPlayable(const SceneObject& button) {
    if (const Ref<CustomizableMobileButton> handle = button.GetComponent<CustomizableMobileButton>()) handle->Remove();
}

// Of two buttons on top of each other, the later one is taken.
void SelectButtonAt(Vec2 point) {
    Ref<SceneObject> found;
    for (const Ref<SceneObject>& button : TouchScreen().movableButtons)
        if (button->GetComponent<UiRect>()->Contains(point)) found = button;
    if (found) found->GetComponent<CustomizableMobileButton>()->SetSelected(true);
}

// While they are edited the controls press nothing.
void SetEditing(bool isEditing) {
    AndroidInput& touch = TouchScreen();
    touch.editMode = isEditing;
    for (const Ref<TouchRegion>& region : touch.GetComponentsInChildren<TouchRegion>(true))
        region->SetEnabled(!isEditing);
    for (const Ref<SceneObject>& button : touch.movableButtons) {
        if (isEditing)
            MakeButtonSelectable(*button);
        else
            MakeButtonPlayable(*button);
    }
    if (!isEditing && !touch.mobileView)
        for (const Ref<SceneObject>& control : touch.childs) control->SetActive(false);
}
}

void UIControlsCustomizationPanel::UseSavedValues() {
    PlaceButtons(TouchScreen().customPositions);
}

void UIControlsCustomizationPanel::ResetDefaultPosition() {
    PlaceButtons(TouchScreen().defaultPositions);
}

void UIControlsCustomizationPanel::SetCustomValuesToDefault() {
    TouchScreen().customPositions = TouchScreen().defaultPositions;
}

void UIControlsCustomizationPanel::Enabled() {
    UIButtons& prompts = *Menu().buttons;
    Menu().ShowHowToGoBack(*this, [this] { Menu().Back(Object()); });
    SceneObject& reset = *prompts.RightButtons.at(0);
    prompts.Offer(reset, Prompt::ResetDefaults, *this, ResetDefaultPosition);
    resetPlace_ = reset.LocalPosition();
    reset.SetLocalPosition(resetPlace_ + kAway);
    SetEditing(true);
}

void UIControlsCustomizationPanel::Update() {
    AndroidInput& touch = TouchScreen(); // the window may be closed at any time, and its places are stored then
    for (size_t i = 0; i < touch.movableButtons.size(); ++i)
        touch.customPositions[i] = touch.movableButtons[i]->Position();
    if (MainMenu::WasCancelPressed()) return Menu().Back(Object());
    if (GameMaster::GetButtonDown("MenuAdditionalAction")) ResetDefaultPosition();
    if (Input::WasPointerPressed() && !IsForPrompt(Input::Pointer())) SelectButtonAt(Input::Pointer());
}

void UIControlsCustomizationPanel::Disabled() {
    if (!GameMaster::gm || !GameMaster::gm->androidInput) return; // the program ends
    Menu().buttons->RightButtons.at(0)->SetLocalPosition(resetPlace_);
    SetEditing(false);
    GameData::FindInstance()->StoreKeepingRun();
}
COMPONENT(UIControlsCustomizationPanel)
