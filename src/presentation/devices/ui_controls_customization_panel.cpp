#include "presentation/devices/ui_controls_customization_panel.h"

#include "core/game_master.h"
#include "engine/input/input.h"
#include "engine/input/touch_controls.h"
#include "engine/ui/selectable.h"
#include "presentation/devices/android_input.h"
#include "ui/main_menu.h"
#include "ui/ui_buttons.h"

namespace {
AndroidInput& TouchScreen() {
    return *GameMaster::gm->androidInput;
}

// A button off the screen could never be pressed or fetched back.
void PlaceButton(SceneObject& button, Vec2 place) {
    const Vec2 screen = TouchScreen().screenSize;
    const bool isKnown = screen.x > 0 && screen.y > 0;
    button.SetPosition(isKnown ? Vec2{std::clamp(place.x, 0.f, screen.x), std::clamp(place.y, 0.f, screen.y)} : place);
}

void PlaceButtons(const AndroidInput::ByButton<Vec2>& places) {
    for (size_t i = 0; i < places.size(); ++i)
        if (const Ref<SceneObject>& button = TouchScreen().movableButtons[i]) PlaceButton(*button, places[i]);
}

// While they are edited the controls press nothing.
void SetEditing(bool isEditing) {
    AndroidInput& touch = TouchScreen();
    touch.editMode = isEditing;
    for (const Ref<TouchRegion>& region : touch.GetComponentsInChildren<TouchRegion>(true))
        region->SetEnabled(!isEditing);
    if (!isEditing && !touch.mobileView)
        for (const Ref<SceneObject>& control : touch.childs) control->SetActive(false);
}

bool IsOnPrompt(Vec2 point) {
    const UIButtons& prompts = *Menu().buttons;
    return prompts.CheckScreenPositionCollisionWithButton(point, prompts.LeftButtons.at(0)) ||
           prompts.CheckScreenPositionCollisionWithButton(point, prompts.RightButtons.at(0));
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
    prompts.SetSideButton(prompts.RightButtons.at(0), "ResetDefaults", 3, 13);
    prompts.RightButtons.at(0)->GetComponent<Button>()->clicked.Add(*this, ResetDefaultPosition);
    Menu().DeactivateBackground();
    SetEditing(true);
}

void UIControlsCustomizationPanel::Update() {
    if (MainMenu::WasCancelPressed()) return Menu().Back(Object());
    if (GameMaster::GetButtonDown("MenuAdditionalAction")) ResetDefaultPosition();
    const Vec2 pointer = Input::Pointer();
    if (!Input::IsPointerHeld()) dragged_ = nullptr;
    if (IsOnPrompt(pointer)) return;
    if (Input::WasPointerPressed())
        for (const Ref<SceneObject>& button : TouchScreen().movableButtons)
            if (button->GetComponent<UiRect>()->Contains(pointer)) dragged_ = button;
    if (dragged_) PlaceButton(*dragged_, pointer);
}

void UIControlsCustomizationPanel::Disabled() {
    if (!GameMaster::gm || !GameMaster::gm->androidInput) return; // the program ends
    SetEditing(false);
    AndroidInput& touch = TouchScreen();
    for (size_t i = 0; i < touch.movableButtons.size(); ++i)
        touch.customPositions[i] = touch.movableButtons[i]->Position();
}
COMPONENT(UIControlsCustomizationPanel)
