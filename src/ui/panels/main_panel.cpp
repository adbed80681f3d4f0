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
    if (std::exchange(shouldAnimateLogo, false) && logoAnimator) logoAnimator->SetTrigger("t_show");
    offersRun_ = false;
}

void MainPanel::Opened() {
    isOnTop = true;
    if (Ref<CanvasGroup> group = GetComponent<CanvasGroup>()) group->interactable = true;
    ShowButtons();
    Menu().ShowHowToSelect();
}

void MainPanel::Update() {
    if (CommonElementsLoader::isMainMenu) GameMaster::gm->inputEventSystem->SetActive(true);
    GameplayTools::InGameUI(false);
    GameMaster::SetCursorVisible(true, false);
    ShowButtons();
    KeepSelection();
    if (CommonElementsLoader::isMainMenu && !instantlyGoToDeskAfterGameCompleted) EndOnlineSession();
    if (!GameMaster::HasSetMainController()) return;
    if (GameData::FindInstance()->BuildVersion()->isExpoBuild && !didGoToAttractMode &&
        Menu().ScreenOf(Panel::AttractMode)) {
        didGoToAttractMode = true;
        return LeaveTo(Panel::AttractMode);
    }
    if (CommonElementsLoader::isMainMenu &&
        (LobbiesListPanel::connectToLobby != 0 || !LobbiesListPanel::sessionHandle.empty())) {
        isOnTop = false;
        proceedWithCoop(true, false);
    }
    if (std::exchange(instantlyGoToDeskAfterGameCompleted, false)) return LeaveTo(Panel::Desk);
    if (isOnTop && MainMenu::WasCancelPressed()) QuitButton();
}

// What can be continued may change at any time; the list closes up around what is left.
void MainPanel::ShowButtons() {
    if (buttons.empty()) return;
    GameData::CheckCanContinueLastGame();
    buttons[0]->Object().SetActive(GameData::canContinueLastGame);
    if (!std::exchange(offersRun_, GameData::canContinueLastGame)) {
        CoopContinueButtonText();
        if (offersRun_) LoadHero();
    }
    MainMenu::FixButtonsNavigation(buttons);
    MainMenu::FixLayoutGroupHeight(buttons, *layoutGroup);
    layoutGroup->cellSize.y = std::min(layoutGroup->cellSize.y, kHighestRow);
}

void MainPanel::KeepSelection() {
    Ref<EventSystem> events = EventSystem::Current();
    if (!events || events->Selected()) return;
    auto first = std::find_if(buttons.begin(), buttons.end(), [](auto& button) { return button->Object().IsActive(); });
    if (first != buttons.end()) events->Select((*first)->Object());
}

void MainPanel::FocusChanged(bool) {
    if (Object().IsActive()) isOnTop = true;
}

void MainPanel::LeaveTo(Panel where) {
    isOnTop = false;
    Menu().GoToPanel(where, Panel::Main, Object());
}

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
    Menu().StartRoutine(
        Menu().GuiFadeGotoPanelAnimation(IsPlayerNew() ? Panel::Intro : Panel::Desk, Panel::Main, Object()));
}

void MainPanel::ContinueButton() {
    Ref<GameData> profile = GameData::FindInstance();
    if (!GameData::canContinueLastGame || !profile->AcceptStoredRun()) return;
    const StoredRun run = StoredRun::Look();
    if (run.isOnline) {
        if (Ref<LobbiesListPanel> lobbies = UIRoot::Get()->LobbiesListPanel()) lobbies->isGoingToContinue = true;
        isOnTop = false;
        proceedWithCoop(true, true);
    } else if (run.isForTwo) {
        if (Ref<AddPlayerPanel> panel = UIRoot::Get()->AddPlayerPanel()) panel->isGoingToContinue = true;
        LeaveTo(Panel::AddPlayer);
    } else {
        ContinueSavedGame(Object());
    }
}

void MainPanel::GoToCoop(bool online) {
    isOnTop = false;
    proceedWithCoop(online, false);
}

void MainPanel::proceedWithCoop(bool online, bool isGoingToContinue) {
    Panel target = online ? Panel::LobbiesList : Panel::AddPlayer;
    if (GameData::canContinueLastGame) {
        using Mode = GameMaster::MultiplayerMode;
        GameMaster::gm->multiplayerMode = online ? Mode::OnlineCoop : Mode::LocalCoop;
        target = isGoingToContinue ? Panel::LobbiesList : Panel::LoseProgress;
    } else if (Ref<AddPlayerPanel> panel = UIRoot::Get()->AddPlayerPanel()) {
        panel->isGoingToContinue = false;
    }
    Menu().GoToPanel(target, Panel::Main, Object());
}

void MainPanel::ContinueSavedGame(const Ref<SceneObject>& fromObject) {
    UIRoot& screens = *UIRoot::Get();
    GameData::FindInstance()->continuingLastGame = true;
    screens.DeskPanel()->upgradeIngoreModeCheck = true;
    Menu().GoToPanel(Panel::Desk, Panel::Main, fromObject);
    screens.DeskPanel()->DestoryPuppets();
    Menu().DeactivateBackground();
    screens.PlayGamePanel()->Open(StoredRun::Look().comic);
}

void MainPanel::CoopContinueButtonText() {
    if (!GameData::canContinueLastGame) return;
    const StoredRun run = StoredRun::Look();
    const Ref<LocalizedTextLabel> label = buttons[0]->GetComponentInChildren<LocalizedTextLabel>(kInactiveToo);
    const std::string key = run.isOnline   ? "MainMenu.MainPanel.HostContinue"
                            : run.isForTwo ? "MainMenu.MainPanel.CoopContinue"
                                           : "MainMenu.MainPanel.Continue";
    if (key == label->localizedKey) return;
    label->localizedKey = key;
    label->UpdateText();
}

void MainPanel::HighlightFirstButton() {
    GameplayTools::HighlightFirstButton(layoutGroup->Object());
}

void MainPanel::DisableCoop() {
    if (SessionData::FindInstance()->IsCoOp()) GameMaster::SetCoopActive(false, {}, false);
}
