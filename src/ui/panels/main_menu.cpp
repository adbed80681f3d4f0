#include "ui/panels/main_menu.h"

#include "common/current.h"
#include "common/parts/lifetimes.h"
#include "common/prefab_reference.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/profile/game_data.h"
#include "core/run/session_data.h"
#include "core/settings/game_options.h"
#include "core/start/build_version.h"
#include "engine/animation/animator.h"
#include "engine/log.h"
#include "engine/render/kept_picture.h"
#include "engine/render/renderer.h"
#include "engine/scenes/scene.h"
#include "engine/time.h"
#include "engine/ui/event_system.h"
#include "engine/ui/layout.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "presentation/sound/play_sound_on_button_action.h"
#include "presentation/sound/sound_trigger.h"
#include "ui/gameplay_tools.h"
#include "ui/panels/main_panel.h"
#include "ui/panels/play_game_panel.h"
#include "ui/ui_root.h"
#include "ui/widgets/ui_buttons.h"
#include "world/world.h"

COMPONENT(MainMenu)

namespace {
using Panel = MainMenu::Panel;

// A friend's press must neither answer these questions nor change somebody else's buttons.
constexpr Panel kForWhoOpened[] = {Panel::Controls, Panel::Confirm, Panel::Quit, Panel::LoseProgress};

// Most screens are steered by both players, and a few only by the one who has opened the menu.
void LetSteer(Panel panel) {
    const Ref<InputPlayer> opener = GameMaster::GetMainController();
    const bool isForOpener = opener && std::ranges::count(kForWhoOpened, panel);
    EventSystem::LetSteer(isForOpener ? std::vector{opener->id} : std::vector{0, 1});
}

bool IsUsable(const Ref<Button>& button) {
    return button->interactable && button->Object().IsActiveSelf();
}

// The program may also begin in a room.
bool BeginsOnTitle() {
    return Scenes::Active().name == "MainMenu";
}

// Nobody needs to be asked whether his statistics may be shared, because none are ever sent.
void SkipQuestionOfStats() {
    using Sharing = GameData::StatsSharingFlag;
    Sharing& answer = GameData::FindInstance()->statsSharingFlag;
    if (answer == Sharing::NotSet) answer = Sharing::SharingAnonymous;
}

// Returns whether a preview build has yet to ask with which hero the player begins.
bool IsNewToPreview() {
    constexpr int kLastBuildWithoutPreview = 22;
    GameData& data = *GameData::FindInstance();
    const BuildVersion& build = *data.BuildVersion();
    return build.isPreviewBuild && !build.isExpoBuild && data.lastPlayedBuild <= kLastBuildWithoutPreview;
}
}

// Returns none for a screen that doesn't exist.
Ref<SceneObject> MainMenu::ScreenOf(Panel panel) const {
    if (panel == Panel::AttractMode) return attractMode;
    if (panel == Panel::PlayGame) return UIRoot::Get()->PlayGamePanel()->Object(); // it outlasts the menu
    Ref<SceneObject> found;
    screens->EachChild([&](SceneObject& screen) {
        if (screen.name == NameOf(panel)) found = screen;
    });
    return found;
}

// Opens a screen. Whoever calls this hides the one before.
void MainMenu::GoToPanel(Panel panel) {
    const Ref<SceneObject> screen = ScreenOf(panel);
    if (!screen) return;
    LetSteer(panel);
    if (panel == Panel::PressStart) Object().SetActive(true); // the first screen opens the menu, too
    buttons->DeactivateAllButtons();                          // before the new screen shows its own prompts
    SetUpSurroundings(panel);
    SwitchOn(screen);
    const bool isNotedAlready = panel == Panel::Desk; // the desk does that when it is switched on
    if (!isNotedAlready) currentPanel = panel;
}

// From now on this is the screen that is in use, and it hears of that.
void MainMenu::SwitchOn(const Ref<SceneObject>& screen) {
    currentPanelObject = screen;
    shownInFrame_ = Time::Frame(); // in which WasCancelPressed ignores the press that led here
    screen->SetActive(true);
    Renderer::SkipFirstPicture();
    for (const Ref<MenuScreen>& part : screen->GetComponents<MenuScreen>()) part->Opened();
}

// Most screens keep the surroundings of the one from which they were opened.
void MainMenu::SetUpSurroundings(Panel panel) {
    const bool isTitle = panel == Panel::Main || panel == Panel::PressStart;
    if (isTitle) {
        GameplayTools::InGameUI(false);
        BlackBackground(true);
        ActivateBackground();
        HideScore();
    } else if (panel == Panel::Pause) {
        GameplayTools::InGameUI(false);
        BlackBackground(false);
        DeactivateBackground();
    } else if (panel == Panel::Desk) {
        DeactivateBackground();
    }
}

// Opens a screen in place of another one, to which Back leads.
void MainMenu::GoToPanel(Panel where, Panel from, const Ref<SceneObject>& fromObject) {
    if (!ScreenOf(where)) return LogWarning("There is no screen ", NameOf(where), " yet.");
    formerPanel = from;
    if (const Ref<EventSystem> events = EventSystem::Current()) leftFrom_[from] = events->Selected();
    SetShown(fromObject, false);
    GoToPanel(where);
}

// Opens the former screen, and selects the button that led away from it.
void MainMenu::Back() {
    const Ref<SceneObject> button = leftFrom_[formerPanel];
    leftFrom_.erase(formerPanel);
    GoToPanel(formerPanel);
    const Ref<EventSystem> events = EventSystem::Current();
    if (events && button && button->IsActive()) events->Select(button);
    PrefabReference::GetInstance()->soundTriggerMenuEscape->Play(Object());
}

void MainMenu::Back(const Ref<SceneObject>& fromObject) {
    Back();
    fromObject->SetActive(false);
}

// Opens the title, on which the logo appears anew. A second player on this device leaves if `disableCoop` is set.
void MainMenu::GoToMainMenu(bool disableCoop) {
    Ref<MainPanel> title = UIRoot::Get()->MainPanel();
    title->shouldAnimateLogo = true;
    if (disableCoop) title->DisableCoop();
    GoToPanel(Panel::Main);
}

// Hides the menu with its screen, and play is in view again.
void MainMenu::Close() {
    currentPanel = Panel::None;
    SetShown(currentPanelObject, false);
    Object().SetActive(false);
    Renderer::SkipFirstPicture(); // of the play that goes on: a friend may have joined
}

// Fingers have buttons to move, and no keys.
MainMenu::Panel MainMenu::ControlsInUse() {
    return UIButtons::DeviceInUse() == InputKind::Touch ? Panel::ControlCustomization : Panel::Controls;
}

// Shows how many skill points can be spent. Called in each frame, so the text is only written when that has changed.
void MainMenu::DisplayScore() {
    const Ref<GameData> profile = GameData::FindInstance();
    skillPointsDisplay->SetActive(profile->IsPersistentUpgradesMode());
    const int points = profile->actualSkillPointCounter();
    const bool hasChanged = points != skillPointsDisplayedValue;
    if (hasChanged) skillPoints->text = std::to_string(points);
    skillPointsDisplayedValue = points;
    const Ref<Animator> animator = skillPointsDisplay->GetComponentInChildren<Animator>(kInactiveToo);
    if (animator && animator->IsActiveAndEnabled()) animator->SetBool("Active", points > 0);
}

void MainMenu::HideScore() {
    SetShown(skillPointsDisplay, false);
}

// Shows the picture of the title.
void MainMenu::ActivateBackground() {
    SetShown(promoArt, true);
}
void MainMenu::DeactivateBackground() {
    SetShown(promoArt, false);
}
void MainMenu::BlackBackground(bool enabled) {
    SetShown(blackBgr, enabled);
}

// Opens a screen in place of another one, behind a black page.
Routine MainMenu::GuiFadeGotoPanelAnimation(Panel gotoPanel, Panel from, Ref<SceneObject> fromObject) {
    const auto goThere = [menu = Ref<MainMenu>(this), gotoPanel, from, fromObject] {
        menu->GoToPanel(gotoPanel, from, fromObject);
    };
    return GameplayTools::FadeOutAndInvokeMethod(goThere, kBlackPage);
}

// Tells with which button a choice is made. A click on this prompt does nothing.
void MainMenu::ShowHowToSelect() {
    const Ref<SceneObject>& prompt = buttons->RightButtons.at(0);
    buttons->SetSideButton(prompt, Prompt::Select);
    buttons->DisableButtonComponent(prompt);
}

void MainMenu::ShowHowToGoBack(Component& screen, std::function<void()> back) {
    buttons->Offer(buttons->LeftButtons.at(0), Prompt::Back, screen, std::move(back));
}

// Returns whether one of the players who steer the menu wants to go back.
bool MainMenu::WasCancelPressed() {
    const Ref<GameOptions> options = GameOptions::FindInstance();
    const bool isBlocked = options && options->blockInput;
    const bool hasScreenJustOpened = Menu().shownInFrame_ == Time::Frame(); // by the same press
    if (isBlocked || hasScreenJustOpened) return false;
    const Ref<EventSystem> events = EventSystem::Current();
    const auto hasCancelled = [](int player) { return Input::Player(player).WasPressed("Cancel"); };
    return events && std::ranges::any_of(events->players, hasCancelled);
}

std::vector<Ref<Button>> MainMenu::ListButtons(const GridLayout& layoutGroup) {
    std::vector<Ref<Button>> list;
    for (const Ref<SceneObject>& entry : layoutGroup.Object().Children()) list.push_back(entry->GetComponent<Button>());
    return list;
}

// Hides the buttons that lead to a screen which doesn't exist. `targets` names the screen of each button, or None.
void MainMenu::HideDeadEnds(const std::vector<Ref<Button>>& list, const std::vector<Panel>& targets) const {
    const size_t count = std::min(list.size(), targets.size());
    for (size_t i = 0; i < count; ++i) {
        const bool isDeadEnd = targets[i] != Panel::None && !ScreenOf(targets[i]);
        if (isDeadEnd) list[i]->Object().SetActive(false);
    }
}

// Makes up and down go round through the usable buttons. Left and right lead to the same neighbours from each of them.
void MainMenu::FixButtonsNavigation(const std::vector<Ref<Button>>& buttons) {
    std::vector<Ref<Button>> usable;
    std::copy_if(buttons.begin(), buttons.end(), std::back_inserter(usable), IsUsable);
    const size_t count = usable.size();
    for (size_t i = 0; i < count; ++i) {
        Button& button = *usable[i];
        button.navigation = Selectable::Navigation::Explicit;
        button.left = buttons[0]->left;
        button.right = buttons[0]->right;
        button.up = usable[(i + count - 1) % count];
        if (count > 1) button.down = usable[(i + 1) % count];
    }
}

// The buttons that are shown share the height of the list.
void MainMenu::FixLayoutGroupHeight(const std::vector<Ref<Button>>& buttons, GridLayout& layoutGroup) {
    int shown = 0;
    for (const Ref<Button>& button : buttons)
        if (button->Object().IsActiveSelf()) ++shown;
    if (shown > 0) layoutGroup.cellSize.y = RectOf(layoutGroup).Size().y / float(shown);
}

// Called once, when the program begins: on the title or in a room. The interface outlives that scene.
void MainMenu::Created() {
    const bool isInterfaceAlone = Scenes::Active().name == "UIElements"; // its own scene was opened, which is no game
    if (isInterfaceAlone) return Scenes::Load("MainMenu");
    KeepAcrossScenes(Object().Parent());
    if (!BeginsOnTitle()) HideDuringPlay();
    GiveSoundsToButtons();
    if (skillPointsDisplay) skillPointsDisplay->SetSiblingIndex(screens->ChildCount() - 1); // in front of the screens
    if (cursorTexture2D) Renderer::SetCursor(cursorTexture2D, {});
    GameplayTools::InGameUI(false);
}

// The program begins in a room, so the menu stays hidden until somebody pauses.
void MainMenu::HideDuringPlay() {
    currentPanel = Panel::None;
    UIRoot::Get()->MainPanel()->Object().SetActive(false);
    Object().SetActive(false);
    DeactivateBackground();
}

void MainMenu::GiveSoundsToButtons() {
    for (const Ref<Button>& button : Object().Parent()->GetComponentsInChildren<Button>(kInactiveToo))
        if (!button->GetComponent<PlaySoundOnButtonAction>()) button->Object().AddComponent<PlaySoundOnButtonAction>();
}

// Called once, in the first frame, when the hero and all screens are there. On the title, the menu opens its first one.
void MainMenu::Start() {
    if (BeginsOnTitle()) {
        SessionData::FindInstance()->player->ResetPlayer(/*isRestoringExistingPlayer=*/false);
        GameplayTools::InGameUI(false);
        SkipQuestionOfStats();
        OpenFirstScreen();
    }
    SetShown(attractMode, false);
}

// Opens the start screen, where the player who presses first gets control of the game. A preview asks something first.
void MainMenu::OpenFirstScreen() {
    if (IsNewToPreview()) {
        ActivateBackground();
        screens->FindChild("PreviewQuestion")->SetActive(true);
    } else if (ScreenOf(Panel::PressStart)) {
        GoToPanel(Panel::PressStart);
    } else {
        GoToMainMenu(/*disableCoop=*/true);
    }
}

void MainMenu::Update() {
    TorvexMultiplayer::GetLocalPlayer()->blockJumpInput = true; // the press that closes the menu is no jump
}

// Play is in view again, with its HUD, and both players steer their heroes.
void MainMenu::Disabled() {
    buttons->DeactivateAllButtons();
    EventSystem::LetBothSteer();
    const bool isInStoryRoom = CurrentRoom() && CurrentRoom()->isStoryLevel; // which has no HUD
    GameplayTools::InGameUI(!isInStoryRoom);
    StopRoutines();
}

MainMenu& Menu() {
    return *UIRoot::Get()->MainMenu();
}
