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

bool IsUsable(const Ref<Button>& button) {
    return button->interactable && button->Object().IsActiveSelf();
}
}

Ref<SceneObject> MainMenu::ScreenOf(Panel panel) const {
    if (panel == Panel::AttractMode) return attractMode;
    if (panel == Panel::PlayGame) return UIRoot::Get()->PlayGamePanel()->Object(); // it outlasts the menu
    Ref<SceneObject> found;
    screens->EachChild([&](SceneObject& screen) {
        if (screen.name == NameOf(panel)) found = screen;
    });
    return found;
}

void MainMenu::GoToPanel(Panel panel) {
    Ref<SceneObject> screen = ScreenOf(panel);
    if (!screen) return;
    const Ref<InputPlayer> opener = GameMaster::GetMainController();
    const bool isForOpener = opener && std::ranges::count(kForWhoOpened, panel);
    EventSystem::LetSteer(isForOpener ? std::vector{opener->id} : std::vector{0, 1});
    const bool isTitle = panel == Panel::Main || panel == Panel::PressStart;
    if (panel == Panel::PressStart) Object().SetActive(true);
    buttons->DeactivateAllButtons();
    if (isTitle || panel == Panel::Pause) {
        GameplayTools::InGameUI(false);
        BlackBackground(isTitle);
    }
    if (isTitle) ActivateBackground();
    if (panel == Panel::Pause || panel == Panel::Desk) DeactivateBackground();
    if (isTitle) HideScore();

    currentPanelObject = screen;
    shownInFrame_ = Time::Frame();
    screen->SetActive(true);
    Renderer::SkipFirstPicture();
    for (const Ref<MenuScreen>& part : screen->GetComponents<MenuScreen>()) part->Opened();
    if (panel != Panel::Desk) currentPanel = panel; // the desk does it itself
}

void MainMenu::GoToPanel(Panel where, Panel from, const Ref<SceneObject>& fromObject) {
    if (!ScreenOf(where)) return LogWarning("There is no screen ", NameOf(where), " yet.");
    formerPanel = from;
    if (const Ref<EventSystem> events = EventSystem::Current()) leftFrom_[from] = events->Selected();
    SetShown(fromObject, false);
    GoToPanel(where);
}

void MainMenu::Back() {
    const Ref<SceneObject> button = std::exchange(leftFrom_[formerPanel], {});
    GoToPanel(formerPanel);
    const Ref<EventSystem> events = EventSystem::Current();
    if (events && button && button->IsActive()) events->Select(button);
    PrefabReference::GetInstance()->soundTriggerMenuEscape->Play(Object());
}

void MainMenu::Back(const Ref<SceneObject>& fromObject) {
    Back();
    fromObject->SetActive(false);
}

void MainMenu::GoToMainMenu(bool disableCoop) {
    Ref<MainPanel> title = UIRoot::Get()->MainPanel();
    title->shouldAnimateLogo = true;
    if (disableCoop) title->DisableCoop();
    GoToPanel(Panel::Main);
}

void MainMenu::Close() {
    currentPanel = Panel::None;
    SetShown(currentPanelObject, false);
    Object().SetActive(false);
    Renderer::SkipFirstPicture(); // of the play that goes on: a friend may have joined
}

MainMenu::Panel MainMenu::ControlsInUse() {
    return UIButtons::DeviceInUse() == InputKind::Touch ? Panel::ControlCustomization : Panel::Controls;
}

void MainMenu::DisplayScore() {
    Ref<GameData> profile = GameData::FindInstance();
    skillPointsDisplay->SetActive(profile->IsPersistentUpgradesMode());
    if (int count = profile->actualSkillPointCounter(); count != skillPointsDisplayedValue) {
        skillPointsDisplayedValue = count;
        skillPoints->text = std::to_string(count);
    }
    if (Ref<Animator> animator = skillPointsDisplay->GetComponentInChildren<Animator>(kInactiveToo);
        animator && animator->IsActiveAndEnabled())
        animator->SetBool("Active", skillPointsDisplayedValue > 0);
}

void MainMenu::HideScore() {
    SetShown(skillPointsDisplay, false);
}
void MainMenu::ActivateBackground() {
    SetShown(promoArt, true);
}
void MainMenu::DeactivateBackground() {
    SetShown(promoArt, false);
}
void MainMenu::BlackBackground(bool enabled) {
    SetShown(blackBgr, enabled);
}

Routine MainMenu::GuiFadeGotoPanelAnimation(Panel gotoPanel, Panel from, Ref<SceneObject> fromObject) {
    return GameplayTools::FadeOutAndInvokeMethod(
        [menu = Ref<MainMenu>(this), gotoPanel, from, fromObject] { menu->GoToPanel(gotoPanel, from, fromObject); },
        {0, 0, 0, 1});
}

void MainMenu::ShowHowToSelect() {
    const Ref<SceneObject>& prompt = buttons->RightButtons.at(0);
    buttons->SetSideButton(prompt, Prompt::Select);
    buttons->DisableButtonComponent(prompt);
}

void MainMenu::ShowHowToGoBack(Component& screen, std::function<void()> back) {
    buttons->Offer(buttons->LeftButtons.at(0), Prompt::Back, screen, std::move(back));
}

bool MainMenu::WasCancelPressed() {
    Ref<GameOptions> options = GameOptions::FindInstance();
    if ((options && options->blockInput) || Menu().shownInFrame_ == Time::Frame()) return false;
    const Ref<EventSystem> events = EventSystem::Current();
    const auto hasCancelled = [](int player) { return Input::Player(player).WasPressed("Cancel"); };
    return events && std::ranges::any_of(events->players, hasCancelled);
}

std::vector<Ref<Button>> MainMenu::ListButtons(const GridLayout& layoutGroup, const std::vector<Panel>& panels) const {
    std::vector<Ref<Button>> list;
    for (const Ref<SceneObject>& child : layoutGroup.Object().Children()) {
        const Panel screen = list.size() < panels.size() ? panels[list.size()] : Panel::None;
        if (screen != Panel::None && !ScreenOf(screen)) child->SetActive(false);
        list.push_back(child->GetComponent<Button>());
    }
    return list;
}

void MainMenu::FixButtonsNavigation(const std::vector<Ref<Button>>& buttons) {
    std::vector<Ref<Button>> usable;
    std::copy_if(buttons.begin(), buttons.end(), std::back_inserter(usable), IsUsable);
    for (size_t i = 0; i < usable.size(); ++i) {
        Button& button = *usable[i];
        button.navigation = Selectable::Navigation::Explicit;
        button.left = buttons[0]->left;
        button.right = buttons[0]->right;
        button.up = i > 0 ? usable[i - 1] : usable.back();
        if (usable.size() > 1) button.down = i + 1 < usable.size() ? usable[i + 1] : usable.front();
    }
}

void MainMenu::FixLayoutGroupHeight(const std::vector<Ref<Button>>& buttons, GridLayout& layoutGroup) {
    auto shown =
        std::count_if(buttons.begin(), buttons.end(), [](auto& button) { return button->Object().IsActiveSelf(); });
    if (shown > 0) layoutGroup.cellSize.y = RectOf(layoutGroup).Size().y / float(shown);
}

void MainMenu::Created() {
    const std::string& scene = Scenes::Active().name;
    if (scene == "UIElements") return Scenes::Load("MainMenu"); // the interface alone is no game
    KeepAcrossScenes(Object().Parent());
    if (scene != "MainMenu") {
        currentPanel = Panel::None;
        UIRoot::Get()->MainPanel()->Object().SetActive(false);
        Object().SetActive(false);
        DeactivateBackground();
    }
    for (const Ref<Button>& button : Object().Parent()->GetComponentsInChildren<Button>(kInactiveToo))
        if (!button->GetComponent<PlaySoundOnButtonAction>()) button->Object().AddComponent<PlaySoundOnButtonAction>();
    if (skillPointsDisplay) skillPointsDisplay->SetSiblingIndex(screens->ChildCount() - 1); // in front of the screens
    if (cursorTexture2D) Renderer::SetCursor(cursorTexture2D, {});
    GameMaster::SetCursorVisible(false, true);
    GameplayTools::InGameUI(false);
}

void MainMenu::Start() {
    if (Scenes::Active().name == "MainMenu") Greet();
    SetShown(attractMode, false);
}

// The player who presses first on the start screen controls the game. Without that screen the first player does.
void MainMenu::Greet() {
    constexpr int kLastBuildWithoutPreview = 22;
    SessionData::FindInstance()->player->ResetPlayer(false);
    GameplayTools::InGameUI(false);
    GameData& data = *GameData::FindInstance();
    if (data.statsSharingFlag == GameData::StatsSharingFlag::NotSet) // there is nothing to ask: nothing is sent
        data.statsSharingFlag = GameData::StatsSharingFlag::SharingAnonymous;
    const BuildVersion& build = *data.BuildVersion();
    if (build.isPreviewBuild && !build.isExpoBuild && data.lastPlayedBuild <= kLastBuildWithoutPreview) {
        ActivateBackground();
        return screens->FindChild("PreviewQuestion")->SetActive(true);
    }
    if (ScreenOf(Panel::PressStart)) return GoToPanel(Panel::PressStart);
    GoToMainMenu(true);
}

void MainMenu::Enabled() {
    GameMaster::SetCursorVisible(true, false);
}

void MainMenu::Update() {
    TorvexMultiplayer::GetLocalPlayer()->blockJumpInput = true;
}

void MainMenu::Disabled() {
    GameMaster::SetCursorVisible(false, false);
    buttons->DeactivateAllButtons();
    EventSystem::LetBothSteer();
    GameplayTools::InGameUI(!CurrentRoom() || !CurrentRoom()->isStoryLevel);
    StopRoutines();
}

MainMenu& Menu() {
    return *UIRoot::Get()->MainMenu();
}
