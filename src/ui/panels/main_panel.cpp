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

// Returns whether the player has accepted an invitation, or has begun the program with a wish for an online game.
bool IsOnWayToOnlineGame() {
    return LobbiesListPanel::connectToLobby != 0 || !LobbiesListPanel::sessionHandle.empty();
}

void PutHeroesOutOfSight() {
    constexpr Vec2 kFarAway{-100, -100};
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->players)
        if (hero) PlaceHero(*hero, kFarAway);
}

// The desk is only seen behind the first page: the player chooses nothing there, and that page shows the heroes.
void OpenDeskAsBackdrop(const Ref<SceneObject>& fromObject) {
    DeskPanel& desk = *UIRoot::Get()->DeskPanel();
    desk.upgradeIngoreModeCheck = true; // or it would open the list of new modes
    Menu().GoToPanel(Panel::Desk, Panel::Main, fromObject);
    desk.DestoryPuppets();
    Menu().DeactivateBackground();
}

std::string ContinueText(const StoredRun& run) {
    if (run.isOnline) return "MainMenu.MainPanel.HostContinue";
    if (run.isForTwo) return "MainMenu.MainPanel.CoopContinue";
    return "MainMenu.MainPanel.Continue";
}
}

void MainPanel::Created() {
    if (versionName) versionName->text = "v." + GameData::FindInstance()->BuildVersion()->buildName;
    buttons = MainMenu::ListButtons(*layoutGroup);
    Menu().HideDeadEnds(buttons, screens);
}

// The title shows nothing of a run: neither the HUD nor the heroes.
void MainPanel::Enabled() {
    isOnTop = true;
    GameplayTools::InGameUI(false);
    Menu().buttons->DeactivateAllButtons();
    Menu().formerPanel = Panel::Quit; // from the title the way back leads out of the game
    Menu().currentPanel = Panel::Main;
    PutHeroesOutOfSight();
    if (shouldAnimateLogo && logoAnimator) logoAnimator->SetTrigger("t_show");
    shouldAnimateLogo = false;
    offersRun_ = false; // the stored run may be another one by now
}

// Called each time the menu opens the title, also when it comes back from another screen.
void MainPanel::Opened() {
    isOnTop = true;
    if (const Ref<CanvasGroup> group = GetComponent<CanvasGroup>()) group->interactable = true;
    ShowButtons();
    Menu().ShowHowToSelect();
}

// Called in each frame in which the title is open.
void MainPanel::Update() {
    const bool isTitleLoaded = CommonElementsLoader::isMainMenu; // after a run this page opens before its scene
    if (isTitleLoaded) GameMaster::gm->inputEventSystem->SetActive(true); // without it nothing can be selected
    GameplayTools::InGameUI(false);
    ShowButtons();
    KeepSelection();
    const bool hasLeftOnlineGame = isTitleLoaded && IsPlayedOnline();
    if (hasLeftOnlineGame) TorvexMultiplayer::Get()->EndCurrentSession();
    const bool isPlayerKnown = GameMaster::HasSetMainController(); // he has pressed a button on the start screen
    if (isPlayerKnown) LeaveIfDue(isTitleLoaded);
}

// Leaves the title by itself where it is known already what comes next. On Cancel the player is asked whether to quit.
void MainPanel::LeaveIfDue(bool isTitleLoaded) {
    if (IsAttractModeDue()) return GoToAttractMode();
    if (isTitleLoaded && IsOnWayToOnlineGame()) GoToCoop(/*online=*/true);
    if (instantlyGoToDeskAfterGameCompleted) return GoToDeskForNextRun();
    if (isOnTop && MainMenu::WasCancelPressed()) QuitButton();
}

void MainPanel::GoToAttractMode() {
    didGoToAttractMode = true;
    LeaveTo(Panel::AttractMode);
}

void MainPanel::GoToDeskForNextRun() {
    instantlyGoToDeskAfterGameCompleted = false;
    LeaveTo(Panel::Desk);
}

// At a trade show the game shows itself once before anybody plays.
bool MainPanel::IsAttractModeDue() const {
    const bool isAtTradeShow = GameData::FindInstance()->BuildVersion()->isExpoBuild;
    return isAtTradeShow && !didGoToAttractMode && Menu().ScreenOf(Panel::AttractMode);
}

// Shows what can be chosen. Whether a run can be continued may change at any time; the list closes up around the rest.
void MainPanel::ShowButtons() {
    if (buttons.empty()) return;
    GameData::CheckCanContinueLastGame(); // brings `canContinueLastGame` up to date
    OfferToContinue(GameData::canContinueLastGame);
    MainMenu::FixButtonsNavigation(buttons);
    MainMenu::FixLayoutGroupHeight(buttons, *layoutGroup);
    layoutGroup->cellSize.y = std::min(layoutGroup->cellSize.y, kHighestRow);
}

// Called in each frame. The first button, which continues the stored run, is there while one can be continued.
void MainPanel::OfferToContinue(bool canContinue) {
    buttons[0]->Object().SetActive(canContinue);
    const bool isNewOffer = canContinue && !offersRun_;
    offersRun_ = canContinue;
    if (!isNewOffer) return;
    CoopContinueButtonText();
    LoadHero(); // ahead, because the button leads to him at once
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

// The player wants a new run for himself alone. If one is stored, he is asked first whether he gives it up.
void MainPanel::PlayButton() {
    const bool isOnlineGameOpening = !LobbiesListPanel::sessionHandle.empty(); // he started the program for that
    if (isOnlineGameOpening) return;
    isOnTop = false;
    GameMaster::gm->multiplayerMode = GameMaster::MultiplayerMode::Singleplayer;
    const bool isRunStored = GameData::canContinueLastGame;
    if (isRunStored) return LeaveTo(Panel::LoseProgress); // a Yes gives the run up and leads here again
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

// Goes on with the stored run, once all its players are there. If it is damaged, AcceptStoredRun tells the player so.
void MainPanel::ContinueButton() {
    if (!GameData::canContinueLastGame) return;
    const bool isRunSound = GameData::FindInstance()->AcceptStoredRun();
    if (!isRunSound) return;
    const StoredRun run = StoredRun::Look();
    if (run.isOnline)
        ContinueOnline();
    else if (run.isForTwo)
        ContinueWithSecondPlayer();
    else
        ContinueSavedGame(Object());
}

// A friend joins by the page of online games, which then goes on with the stored run.
void MainPanel::ContinueOnline() {
    if (const Ref<LobbiesListPanel> lobbies = UIRoot::Get()->LobbiesListPanel()) lobbies->isGoingToContinue = true;
    proceedWithCoop(/*online=*/true, /*isGoingToContinue=*/true);
}

// The second player joins on a page of its own, which then goes on with the stored run.
void MainPanel::ContinueWithSecondPlayer() {
    if (const Ref<AddPlayerPanel> panel = UIRoot::Get()->AddPlayerPanel()) panel->isGoingToContinue = true;
    LeaveTo(Panel::AddPlayer);
}

void MainPanel::GoToCoop(bool online) {
    proceedWithCoop(online, /*isGoingToContinue=*/false);
}

// The player wants to play with a friend: the stored run, which was an online one, or a new one.
void MainPanel::proceedWithCoop(bool online, bool isGoingToContinue) {
    using Mode = GameMaster::MultiplayerMode;
    const bool isRunStored = GameData::canContinueLastGame;
    if (!isRunStored) return BeginForTwo(online);
    GameMaster::gm->multiplayerMode = online ? Mode::OnlineCoop : Mode::LocalCoop;
    if (isGoingToContinue)
        LeaveTo(Panel::LobbiesList); // where the friend joins
    else
        LeaveTo(Panel::LoseProgress); // asks whether to give the stored run up for a new one
}

// There is no stored run to go on with.
void MainPanel::BeginForTwo(bool online) {
    if (const Ref<AddPlayerPanel> panel = UIRoot::Get()->AddPlayerPanel()) panel->isGoingToContinue = false;
    LeaveTo(online ? Panel::LobbiesList : Panel::AddPlayer);
}

// Leads to the first page of the stored run's comic, which opens in front of the desk.
void MainPanel::ContinueSavedGame(const Ref<SceneObject>& fromObject) {
    GameData::FindInstance()->continuingLastGame = true;
    OpenDeskAsBackdrop(fromObject);
    UIRoot::Get()->PlayGamePanel()->Open(StoredRun::Look().comic);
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

// The second player on this device leaves, if there is one.
void MainPanel::DisableCoop() {
    if (SessionData::FindInstance()->IsCoOp()) GameMaster::SetCoopActive(false, {}, /*online=*/false);
}
