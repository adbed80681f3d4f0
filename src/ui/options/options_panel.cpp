#include "ui/options/options_panel.h"

#include "common/button_glyphs.h"
#include "common/prefab_reference.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/profile/game_data.h"
#include "core/run/session_data.h"
#include "core/settings/game_options.h"
#include "core/settings/screen_settings.h"
#include "engine/render/kept_picture.h"
#include "engine/ui/event_system.h"
#include "engine/ui/layout.h"
#include "engine/ui/text.h"
#include "engine/ui/toggle.h"
#include "hero/platformer_character_2d.h"
#include "presentation/sound/sound_trigger.h"
#include "ui/gameplay_tools.h"
#include "ui/options/options_row.h"
#include "ui/panels/confirm_panel.h"
#include "ui/panels/desk_panel.h"
#include "ui/ui_root.h"
#include "ui/widgets/ui_buttons.h"

COMPONENT(OptionsPanel)

namespace {
using Panel = MainMenu::Panel;

constexpr float kTallestRow = 82; // a short page needn't be stretched

// Returns the button that turns the pages this way, on the device in use. Fingers touch the page's title.
std::string PageTurner(Pole way) {
    const InputKind device = UIButtons::DeviceInUse();
    Ref<InputPlayer> player = GameMaster::GetMainController();
    if (device == InputKind::Touch || !player) return "";
    const ControllerType type = device == InputKind::Pad ? ControllerType::Joystick : ControllerType::Keyboard;
    for (const ElementMap& map : player->ElementMaps("MenuBumpersBrowse", type))
        if (map.pole == way) {
            bool replaced;
            return CommonTools::ReplaceStringWithSpriteKey(map.element, replaced, TorvexMultiplayer::GetLocalPlayer());
        }
    return "";
}
}

void OptionsPanel::Created() {
    mainMenu = UIRoot::Get()->MainMenu();
    confirmPanel = UIRoot::Get()->ConfirmPanel();
    OfferLanguages();
    // The loaded crosshair settings exist only on the hero's crosshair. Copy them, or any change here would overwrite
    // them.
    GameOptions& settings = *GameOptions::FindInstance();
    settings.crosshairType = settings.GetCrosshairTypeAsNumber() - 1;
    settings.chosenCrosshairColor = settings.GetCrosshairColor();
    for (size_t i = 0; i < toggleTabs.size(); ++i)
        toggleTabs[i]->changed.Add(*this, [this, i](bool isOn) {
            if (isOn) activePage(int(i));
        });
}

void OptionsPanel::Enabled() {
    // After a question the options still lead back to who opened them.
    if (mainMenu->formerPanel != Panel::Confirm && mainMenu->formerPanel != Panel::Options)
        formerPanel = mainMenu->formerPanel;
    if (formerPanel == Panel::Main) mainMenu->ActivateBackground(); // the touch layout's page hides it
    for (const Ref<Button>& button : titleButtons) button->interactable = formerPanel == Panel::Main;
    TurnOnTab(0);
    mainMenu->buttons->DeactivateButton(mainMenu->buttons->LeftButtons.at(1));
    mainMenu->buttons->DeactivateButton(mainMenu->buttons->RightButtons.at(1));
    mainMenu->HideScore();
    SetDefaultTexts();
}

void OptionsPanel::Update() {
    if (!EventSystem::Current()) return; // a notice lies over the page
    if (MainMenu::WasCancelPressed()) return streamSubmenu->IsActive() ? BackToGameplayPageAction() : ClosePanel();
    const float axis = GameMaster::GetAxisRaw("MenuBumpersBrowse");
    if (axis != 0 && previousAxisInput == 0) ChangePage(axis < 0);
    previousAxisInput = axis;
    ShowRowsOfDevice();
    GamepadArrows();
}

void OptionsPanel::ClosePanel() {
    if (ScreenSettings::resolutionWasChanged) ScreenSettings::AcceptResolution();
    mainMenu->formerPanel = formerPanel;
    mainMenu->Back(Object());
    GameData::FindInstance()->StoreKeepingRun();
}

void OptionsPanel::ChangePage(bool goPrevious) {
    const int count = int(toggleTabs.size());
    TurnOnTab((iPage + (goPrevious ? count - 1 : 1)) % count);
    PrefabReference::GetInstance()->soundTriggerMenuUpgradeHeroTab->Play(Object());
}

void OptionsPanel::TurnOnTab(int index) {
    iPage = index;
    toggleGroup->AllOff();
    toggleTabs.at(size_t(index))->SetOn(true);
}

void OptionsPanel::activePage(int iActivePage) {
    iPage = iActivePage;
    ShowPage(contentFragments.at(size_t(iActivePage)));
    BindBack(&OptionsPanel::ClosePanel);
}

void OptionsPanel::BackToGameplayPageAction() {
    activePage(0);
}

void OptionsPanel::ActiveStreamSubmenu() {
    ShowPage(streamSubmenu);
    BindBack(&OptionsPanel::BackToGameplayPageAction);
}

void OptionsPanel::ShowPage(const Ref<SceneObject>& page) {
    for (const Ref<SceneObject>& other : contentFragments) other->SetActive(other == page);
    streamSubmenu->SetActive(streamSubmenu == page);
    ArrangeRows(*page);
    HighlightFirstButton();
    Renderer::SkipFirstPicture();
}

void OptionsPanel::ArrangeRows(SceneObject& page) {
    std::vector<Ref<Button>> rows;
    for (const Ref<SceneObject>& child : page.Children())
        if (Ref<Button> row = child->GetComponent<Button>()) rows.push_back(row);
    MainMenu::FixButtonsNavigation(rows);
    GridLayout& grid = *page.GetComponent<GridLayout>();
    MainMenu::FixLayoutGroupHeight(rows, grid);
    grid.cellSize.y = std::min(grid.cellSize.y, kTallestRow);
}

void OptionsPanel::HighlightFirstButton() {
    GameplayTools::HighlightFirstButton(Object());
}

void OptionsPanel::SetDefaultTexts() {
    for (const Ref<OptionsRow>& row : GetComponentsInChildren<OptionsRow>()) row->Refresh();
    SetSideButtons();
}

void OptionsPanel::SetSideButtons() {
    UIButtons& prompts = *mainMenu->buttons;
    prompts.SetSideButton(prompts.LeftButtons.at(0), Prompt::Back);
    BindBack(streamSubmenu->IsActive() ? &OptionsPanel::BackToGameplayPageAction : &OptionsPanel::ClosePanel);
    mainMenu->ShowHowToSelect();
}

void OptionsPanel::BindBack(void (OptionsPanel::*action)()) {
    Event<>& clicked = mainMenu->buttons->LeftButtons.at(0)->GetComponent<Button>()->clicked;
    clicked.RemoveAll();
    clicked.Add(*this, [this, action] { (this->*action)(); });
}

void OptionsPanel::GamepadArrows() {
    arrowL->text = PageTurner(Pole::Negative);
    arrowR->text = PageTurner(Pole::Positive);
}

// Some rows speak of sticks or of fingers.
void OptionsPanel::ShowRowsOfDevice() {
    const bool byTouch = UIButtons::DeviceInUse() == InputKind::Touch;
    const bool byPad = UIButtons::DeviceInUse() == InputKind::Pad && SessionData::FindInstance()->player->usesPad;
    const std::pair<Ref<SceneObject>, bool> rows[] = {
        {leftStickMapObject, byPad},
        {Object().FindChild("AutoFireConsole"), !byTouch}, // there it is the only trigger
        {remapControlsButtonObject, !byTouch},
        {mobileControlsCustomizationButtonObject, byTouch},
        {uiScalingObject, byTouch}};
    for (const auto& [row, isShown] : rows) {
        if (!row || row->IsActiveSelf() == isShown) continue;
        row->SetActive(isShown);
        ArrangeRows(*row->Parent());
    }
}

void OptionsPanel::Ask(std::string_view question, void (OptionsPanel::*action)()) {
    confirmPanel->Ask(
        Panel::Options, Object(), [this, action] { (this->*action)(); }, question);
}

void OptionsPanel::OnButtonClickResetPlayer() {
    Ask("MainMenu.ConfirmPanel.ResetProgress", &OptionsPanel::ResetPlayer);
    confirmPanel->noButton->Select(); // there is no way back from a Yes
}
void OptionsPanel::OnbuttonClickResetTutorial() {
    Ask("MainMenu.ConfirmPanel.ReplayTutorial", &OptionsPanel::ResetTutorial);
}

void OptionsPanel::ResetPlayer() {
    GameData::FindInstance()->resetValues = true;
    confirmPanel->Object().SetActive(false);
    if (Ref<DeskPanel> desk = UIRoot::Get()->DeskPanel()) desk->isPuppetActual = false;
}

void OptionsPanel::ResetTutorial() {
    GameData::FindInstance()->isTutorialAskedFor = true;
    confirmPanel->Object().SetActive(false);
}

void OptionsPanel::OnButtonClickRemapControls() {
    mainMenu->GoToPanel(Panel::Controls, Panel::Options, Object());
}

void OptionsPanel::OnButtonClickControlsCustomization() {
    mainMenu->GoToPanel(Panel::ControlCustomization, Panel::Options, Object());
}
