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

// Called once, before the player can change anything. The save file's crosshair was only given to the heroes. The
// options take it from them, or the first change of its type or colour would bring back the usual one.
void TakeOverCrosshairOfHero() {
    GameOptions& settings = *GameOptions::FindInstance();
    const int herosTypeFromOne = settings.GetCrosshairTypeAsNumber();
    settings.crosshairType = herosTypeFromOne - 1;
    settings.chosenCrosshairColor = settings.GetCrosshairColor(); // the hero's
}

constexpr float kTallestRow = 82; // a short page needn't be stretched

// Returns the text that shows a key or button: with its picture, or with its name if there is none.
std::string ButtonText(const std::string& button) {
    bool hasPicture = false; // either will do
    return CommonTools::ReplaceStringWithSpriteKey(button, hasPicture, TorvexMultiplayer::GetLocalPlayer());
}

// Returns the text that shows which button turns the pages this way. There is none for fingers, which touch the titles.
std::string PageButtonText(Pole way) {
    const InputKind device = UIButtons::DeviceInUse();
    const Ref<InputPlayer> player = GameMaster::GetMainController();
    if (device == InputKind::Touch || !player) return "";
    const ControllerType type = device == InputKind::Pad ? ControllerType::Joystick : ControllerType::Keyboard;
    for (const ElementMap& map : player->ElementMaps("MenuBumpersBrowse", type))
        if (map.pole == way) return ButtonText(map.element);
    return "";
}
}

// Turning a tab on opens its page.
void OptionsPanel::Created() {
    mainMenu = UIRoot::Get()->MainMenu();
    confirmPanel = UIRoot::Get()->ConfirmPanel();
    OfferLanguages();
    TakeOverCrosshairOfHero();
    for (size_t i = 0; i < toggleTabs.size(); ++i)
        toggleTabs[i]->changed.Add(*this, [this, i](bool isOn) {
            if (isOn) activePage(int(i));
        });
}

// Opens the first page. What only makes sense on the title can't be used during a run.
void OptionsPanel::Enabled() {
    NoteWhoOpened();
    const bool isOnTitle = formerPanel == Panel::Main;
    if (isOnTitle) mainMenu->ActivateBackground(); // the player may come back from the touch layout, which hides it
    for (const Ref<Button>& button : titleButtons) button->interactable = isOnTitle;
    TurnOnTab(0);

    mainMenu->HideScore();
    SetDefaultTexts();
}

// Notes from which screen the options were opened, because ClosePanel leads back there. If the menu only comes back to
// them from a screen that they have opened, such as a question, it names that one or the options themselves.
void OptionsPanel::NoteWhoOpened() {
    const Panel openedFrom = mainMenu->formerPanel;
    const bool isComingBack = openedFrom == Panel::Confirm || openedFrom == Panel::Options;
    if (!isComingBack) formerPanel = openedFrom;
}

// Listens to the buttons that turn the pages, and follows the device in the player's hands.
void OptionsPanel::Update() {
    if (!EventSystem::Current()) return; // a notice lies over the page
    if (MainMenu::WasCancelPressed()) return GoBack();
    const float axis = GameMaster::GetAxisRaw("MenuBumpersBrowse");
    const bool isNewPress = axis != 0 && previousAxisInput == 0;
    if (isNewPress) ChangePage(axis < 0);
    previousAxisInput = axis;
    ShowRowsOfDevice();
    GamepadArrows();
}

// Goes back to the screen that opened the options, and saves them. A new resolution takes effect only now.
void OptionsPanel::ClosePanel() {
    if (ScreenSettings::resolutionWasChanged) ScreenSettings::AcceptResolution();
    mainMenu->formerPanel = formerPanel; // to which Back leads
    mainMenu->Back(Object());
    GameData::FindInstance()->StoreKeepingRun();
}

// Turns to the next or the previous page. After the last one comes the first.
void OptionsPanel::ChangePage(bool goPrevious) {
    const int count = int(toggleTabs.size());
    const int steps = goPrevious ? count - 1 : 1;
    TurnOnTab((iPage + steps) % count);
    PrefabReference::GetInstance()->soundTriggerMenuUpgradeHeroTab->Play(Object());
}

// Turns a tab on. Its toggle then calls activePage.
void OptionsPanel::TurnOnTab(int index) {
    iPage = index;
    toggleGroup->AllOff();
    toggleTabs.at(size_t(index))->SetOn(true);
}

void OptionsPanel::activePage(int iActivePage) {
    iPage = iActivePage;
    ShowPage(contentFragments.at(size_t(iActivePage)));
}

// The submenu belongs to the first page.
void OptionsPanel::BackToGameplayPageAction() {
    activePage(0);
}

// Leaves the submenu if it is open, or else the options.
void OptionsPanel::GoBack() {
    if (streamSubmenu->IsActive())
        BackToGameplayPageAction();
    else
        ClosePanel();
}

void OptionsPanel::ActiveStreamSubmenu() {
    ShowPage(streamSubmenu);
}

// Shows a page, or the submenu, and nothing else.
void OptionsPanel::ShowPage(const Ref<SceneObject>& page) {
    for (const Ref<SceneObject>& other : contentFragments) other->SetActive(other == page);
    streamSubmenu->SetActive(streamSubmenu == page);
    ArrangeRows(*page);
    HighlightFirstButton();
    Renderer::SkipFirstPicture(); // the rows are only in their places after an update
}

// Puts the rows below each other, for the eyes and for the keys. Both steps leave out those that are hidden.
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

// Writes everything anew, after a change of language too.
void OptionsPanel::SetDefaultTexts() {
    for (const Ref<OptionsRow>& row : GetComponentsInChildren<OptionsRow>()) row->Refresh();
    SetSideButtons();
}

void OptionsPanel::SetSideButtons() {
    mainMenu->ShowHowToGoBack(*this, [this] { GoBack(); });
    mainMenu->ShowHowToSelect();
}

// Shows beside the tabs with which buttons the pages are turned.
void OptionsPanel::GamepadArrows() {
    arrowL->text = PageButtonText(Pole::Negative);
    arrowR->text = PageButtonText(Pole::Positive);
}

// Called in each frame: shows only the rows that make sense for the device in the player's hands.
void OptionsPanel::ShowRowsOfDevice() {
    const InputKind device = UIButtons::DeviceInUse();
    const bool byTouch = device == InputKind::Touch;
    const bool byPad = device == InputKind::Pad && SessionData::FindInstance()->player->usesPad;
    const std::pair<Ref<SceneObject>, bool> rows[] = {
        {leftStickMapObject, byPad},
        {Object().FindChild("AutoFireConsole"), !byTouch}, // fingers have no trigger, so guns always fire by themselves
        {remapControlsButtonObject, !byTouch},
        {mobileControlsCustomizationButtonObject, byTouch},
        {uiScalingObject, byTouch}};
    for (const auto& [row, isShown] : rows) {
        if (!row || row->IsActiveSelf() == isShown) continue;
        row->SetActive(isShown);
        ArrangeRows(*row->Parent());
    }
}

// Calls `action` if the player says Yes.
void OptionsPanel::Ask(std::string_view question, Action action) {
    const auto whenYes = [this, action] { (this->*action)(); };
    confirmPanel->Ask(Panel::Options, Object(), whenYes, question);
}

void OptionsPanel::OnButtonClickResetPlayer() {
    Ask("MainMenu.ConfirmPanel.ResetProgress", &OptionsPanel::ResetPlayer);
    confirmPanel->noButton->Select(); // there is no way back from a Yes
}
void OptionsPanel::OnbuttonClickResetTutorial() {
    Ask("MainMenu.ConfirmPanel.ReplayTutorial", &OptionsPanel::ResetTutorial);
}

// Called when the player has agreed to give up all his progress. The profile does that itself, at its next update.
void OptionsPanel::ResetPlayer() {
    GameData::FindInstance()->resetValues = true;
    confirmPanel->Object().SetActive(false); // which opens the options again
    const Ref<DeskPanel> desk = UIRoot::Get()->DeskPanel();
    if (desk) desk->isPuppetActual = false; // the hero looks different after that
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
