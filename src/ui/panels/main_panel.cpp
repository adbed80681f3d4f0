#include "ui/panels/main_panel.h"

#include "common/current.h"
#include "coop/lobby/lobbies_list_panel.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/profile/game_data.h"
#include "core/run/session_data.h"
#include "core/run/stored_run.h"
#include "core/start/build_version.h"
#include "core/start/common_elements_loader.h"
#include "engine/animation/animator.h"
#include "engine/ui/canvas.h"
#include "engine/ui/event_system.h"
#include "engine/ui/layout.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "hero/figure/player_sprite_replacer.h"
#include "hero/placing.h"
#include "hero/platformer_character_2d.h"
#include "ui/gameplay_tools.h"
#include "ui/panels/add_player_panel.h"
#include "ui/panels/desk_panel.h"
#include "ui/panels/play_game_panel.h"
#include "ui/ui_root.h"
#include "ui/widgets/localized_text_label.h"
#include "ui/widgets/ui_buttons.h"
#include "world/world.h"

COMPONENT(MainPanel)

namespace {
using Panel = MainMenu::Panel;

constexpr float kHighestRow = 92; // a short list stays together

// Continue shows the hero at once. The desk, where other runs begin, has time to load him.
void LoadHero() {
    if (const Ref<AssetBundleLoader> loader = AssetBundleLoader::instance) loader->LoadShared();
    PlayerSpriteReplacer::LoadAhead();
}

// Returning to the main menu ends an online session.
void EndOnlineSession() {
    if (IsPlayedOnline()) TorvexMultiplayer::Get()->EndCurrentSession();
}

// Returns whether the player has accepted an invitation, or has begun the program with a wish for an online game.
bool IsOnWayToOnlineGame() {
    return LobbiesListPanel::connectToLobby != 0 || !LobbiesListPanel::sessionHandle.empty();
}

std::string ContinueText(const StoredRun& run) {
    if (run.isOnline) return "MainMenu.MainPanel.HostContinue";
    if (run.isForTwo) return "MainMenu.MainPanel.CoopContinue";
    return "MainMenu.MainPanel.Continue";
}
}

void MainPanel::Created() {
    if (versionName) versionName->text = "v." + GameData::FindInstance()->BuildVersion()->buildName;
    buttons = Menu().ListButtons(*layoutGroup, screens);
}

void MainPanel::Enabled() {
    isOnTop = true;
    GameplayTools::InGameUI(false);
    Menu().buttons->DeactivateAllButtons();
    Menu().formerPanel = Panel::Quit;
    Menu().currentPanel = Panel::Main;
    // The heroes wait out of sight.
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->players)
        if (hero) PlaceHero(*hero, {-100, -100});
    if (shouldAnimateLogo && logoAnimator) logoAnimator->SetTrigger("t_show");
    shouldAnimateLogo = false;
    offersRun_ = false;
}

void MainPanel::Opened() {
    isOnTop = true;
    if (const Ref<CanvasGroup> group = GetComponent<CanvasGroup>()) group->interactable = true;
    ShowButtons();
    Menu().ShowHowToSelect();
}

void MainPanel::Update() {
    if (CommonElementsLoader::isMainMenu) GameMaster::gm->inputEventSystem->SetActive(true);
    GameplayTools::InGameUI(false);
    ShowButtons();
    KeepSelection();
    if (CommonElementsLoader::isMainMenu && !instantlyGoToDeskAfterGameCompleted) EndOnlineSession();
    if (!GameMaster::HasSetMainController()) return;

    if (IsAttractModeDue()) {
        didGoToAttractMode = true;
        return LeaveTo(Panel::AttractMode);
    }
    if (CommonElementsLoader::isMainMenu && IsOnWayToOnlineGame()) GoToCoop(true);
    if (instantlyGoToDeskAfterGameCompleted) {
        instantlyGoToDeskAfterGameCompleted = false;
        return LeaveTo(Panel::Desk);
    }
    if (isOnTop && MainMenu::WasCancelPressed()) QuitButton();
}

// At a trade show the game shows itself once before anybody plays.
bool MainPanel::IsAttractModeDue() const {
    const bool isAtTradeShow = GameData::FindInstance()->BuildVersion()->isExpoBuild;
    return isAtTradeShow && !didGoToAttractMode && Menu().ScreenOf(Panel::AttractMode);
}

// What can be continued may change at any time; the list closes up around what is left.
void MainPanel::ShowButtons() {
    if (buttons.empty()) return;
    GameData::CheckCanContinueLastGame();
    ShowContinueButton();
    MainMenu::FixButtonsNavigation(buttons);
    MainMenu::FixLayoutGroupHeight(buttons, *layoutGroup);
    layoutGroup->cellSize.y = std::min(layoutGroup->cellSize.y, kHighestRow);
}

void MainPanel::ShowContinueButton() {
    const bool isNew = GameData::canContinueLastGame && !offersRun_;
    offersRun_ = GameData::canContinueLastGame;
    buttons[0]->Object().SetActive(offersRun_);
    if (!isNew) return;
    CoopContinueButtonText();
    LoadHero();
}

// With a pad nobody could choose a button while none is selected.
void MainPanel::KeepSelection() {
    const Ref<EventSystem> events = EventSystem::Current();
    if (!events || events->Selected()) return;
    for (const Ref<Button>& button : buttons)
        if (button->Object().IsActive()) return events->Select(button->Object());
}

void MainPanel::FocusChanged(bool) {
    if (Object().IsActive()) isOnTop = true;
}

void MainPanel::LeaveTo(Panel where) {
    isOnTop = false;
    Menu().GoToPanel(where, Panel::Main, Object());
}

// Begins a run for one player. A stored run is given up first, if he agrees.
void MainPanel::PlayButton() {
    if (!LobbiesListPanel::sessionHandle.empty()) return; // the title leads to the online games by itself, see Update
    isOnTop = false;
    GameMaster::gm->multiplayerMode = GameMaster::MultiplayerMode::Singleplayer;
    if (GameData::canContinueLastGame) return LeaveTo(Panel::LoseProgress);
    DisableCoop();
    StartRun();
}

bool MainPanel::IsPlayerNew() {
    return !GameData::FindInstance()->difficultyPanelShown;
}

void MainPanel::StartRun() {
    const Panel next = IsPlayerNew() ? Panel::Intro : Panel::Desk;
    Menu().StartRoutine(Menu().GuiFadeGotoPanelAnimation(next, Panel::Main, Object()));
}

// A run for two goes on once the second player is there.
void MainPanel::ContinueButton() {
    const Ref<GameData> profile = GameData::FindInstance();
    if (!GameData::canContinueLastGame || !profile->AcceptStoredRun()) return;
    const StoredRun run = StoredRun::Look();
    if (run.isOnline) {
        if (const Ref<LobbiesListPanel> lobbies = UIRoot::Get()->LobbiesListPanel()) lobbies->isGoingToContinue = true;
        isOnTop = false;
        proceedWithCoop(true, true);
    } else if (run.isForTwo) {
        if (const Ref<AddPlayerPanel> panel = UIRoot::Get()->AddPlayerPanel()) panel->isGoingToContinue = true;
        LeaveTo(Panel::AddPlayer);
    } else {
        ContinueSavedGame(Object());
    }
}

void MainPanel::GoToCoop(bool online) {
    isOnTop = false;
    proceedWithCoop(online, false);
}

// Leads to where the second player joins. Whoever has a stored run and doesn't go on with it is asked first whether to
// give it up.
void MainPanel::proceedWithCoop(bool online, bool isGoingToContinue) {
    Panel target = online ? Panel::LobbiesList : Panel::AddPlayer;
    if (GameData::canContinueLastGame) {
        using Mode = GameMaster::MultiplayerMode;
        GameMaster::gm->multiplayerMode = online ? Mode::OnlineCoop : Mode::LocalCoop; // where that question leads
        target = isGoingToContinue ? Panel::LobbiesList : Panel::LoseProgress;
    } else if (const Ref<AddPlayerPanel> panel = UIRoot::Get()->AddPlayerPanel()) {
        panel->isGoingToContinue = false;
    }
    Menu().GoToPanel(target, Panel::Main, Object());
}

// Leads past the desk to the first page of the comic in which the stored run goes on.
void MainPanel::ContinueSavedGame(const Ref<SceneObject>& fromObject) {
    UIRoot& screens = *UIRoot::Get();
    GameData::FindInstance()->continuingLastGame = true;
    screens.DeskPanel()->upgradeIngoreModeCheck = true;
    Menu().GoToPanel(Panel::Desk, Panel::Main, fromObject);
    screens.DeskPanel()->DestoryPuppets();
    Menu().DeactivateBackground();
    screens.PlayGamePanel()->Open(StoredRun::Look().comic);
}

// The button that goes on with the stored run says for whom that was.
void MainPanel::CoopContinueButtonText() {
    if (!GameData::canContinueLastGame) return;
    const Ref<LocalizedTextLabel> label = buttons[0]->GetComponentInChildren<LocalizedTextLabel>(kInactiveToo);
    const std::string key = ContinueText(StoredRun::Look());
    if (key == label->localizedKey) return;
    label->localizedKey = key;
    label->UpdateText();
}

void MainPanel::HighlightFirstButton() {
    GameplayTools::HighlightFirstButton(layoutGroup->Object());
}

// The second player leaves.
void MainPanel::DisableCoop() {
    constexpr bool kOnline = false;
    if (SessionData::FindInstance()->IsCoOp()) GameMaster::SetCoopActive(false, {}, kOnline);
}
