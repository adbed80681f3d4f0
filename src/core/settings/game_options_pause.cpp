// When the game may pause, and why it does: somebody asks, the window loses the focus, or a friend online has to be
// waited for.
#include "common/current.h"
#include "coop/messages/session_messages.h"
#include "coop/overlays/ui_online_session_status.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/run/end_world_panel.h"
#include "core/run/session_data.h"
#include "core/settings/game_options.h"
#include "core/start/build_version.h"
#include "devtools/cheat_items_panel.h"
#include "devtools/cheats_panel.h"
#include "devtools/developer_tools.h"
#include "engine/input/input.h"
#include "engine/time.h"
#include "engine/ui/canvas.h"
#include "hero/platformer_character_2d.h"
#include "npcs/death/death_resurrection_ui.h"
#include "npcs/interactable_item_ui.h"
#include "ui/hud/boss_ui.h"
#include "ui/hud/in_game_ui.h"
#include "ui/options/quality_adjuster.h"
#include "ui/panels/game_over_panel.h"
#include "ui/panels/main_menu.h"
#include "ui/panels/pause_menu_panel.h"
#include "ui/panels/play_game_panel.h"
#include "ui/ui_root.h"
#include "world/world.h"
#include "world/world_map.h"

namespace {
using GameState = GameMaster::GameState;
using Panel = MainMenu::Panel;

constexpr float kLongestPurchase = 20; // seconds, after which the other player is offered a way out

template <class... Screens> bool IsAnyOpen(const UIRoot& screens) {
    return (screens.GetComponentInChildren<Screens>() || ...);
}

bool IsShown(const Ref<SceneObject>& object) {
    return object && object->IsActive();
}

bool WasPressedByAnyHero(const char* action) {
    return std::ranges::any_of(SessionData::FindInstance()->players, [&](const Ref<PlatformerCharacter2D>& hero) {
        return hero->controller && hero->controller->WasPressed(action);
    });
}

// Opens the menu on its pause page alone. Another page may still be open from before the run, such as the list of
// online games, and its way back would lead to the title.
void OpenPausePage(MainMenu& menu) {
    for (const Ref<SceneObject>& page : menu.screens->Children()) page->SetActive(false);
    menu.Object().SetActive(true);
    menu.GoToPanel(Panel::Pause);
}

// Tells this player who is waited for.
void ShowWait(const char* key) {
    UIRoot::Get()->onlineSessionStatusUi->EnableAndSetMessage(key);
}

void HideWait() {
    const Ref<UIOnlineSessionStatus> notice = UIRoot::Get()->onlineSessionStatusUi;
    if (notice) notice->Object().SetActive(false);
}

void PauseWithNotice(const char* key) {
    GameMaster::gm->Pause(UIRoot::Get()->onlineSessionStatusUi->Object());
    ShowWait(key);
}

void PauseWithMenu() {
    MainMenu& menu = *UIRoot::Get()->MainMenu();
    GameMaster::gm->Pause(menu.Object());
    OpenPausePage(menu);
    HideWait();
    GamePauseMessage::Send(true);
}

// Returns the key of the text that says why a friend is waited for; null when he isn't. The first reason counts.
const char* WhyFriendIsWaitedFor(const GameOptions& options) {
    if (options.isRemotePause) return "OnlineSessionStatus.OtherPlayerPaused";
    if (options.isLoadingPause) return UIOnlineSessionStatus::kClientIsLoading;
    if (options.isAwaitingForContinuePause) return "OnlineSessionStatus.AwaitingForTheOtherPlayerToContinue";
    return nullptr;
}

// Pauses because this player wants to, and not to wait for a friend.
void PauseForThisPlayer(GameOptions& options) {
    options.PauseGame(/*hasFriendPaused=*/false, /*isFriendLoading=*/false, /*hasFriendToContinue=*/false);
}

bool IsMapOpen(const World& world) {
    return world.worldMap && world.worldMap->canvas && world.worldMap->canvas->IsEnabled();
}

// One device waits for a page that the other one sends.
bool IsPageOnItsWay(const TorvexMultiplayer& hub) {
    return hub.clientNeedsInitialWorldData || hub.clientNeedsNextPageWorldData || hub.isAwaitingForWorldData;
}

bool IsAnyHeroAlive() {
    const auto& alive = SessionData::FindInstance()->alivePlayers;
    return !alive.empty() && !alive[0]->isDead;
}

// These cover the game, and have to end or to be answered first.
bool IsScreenTaken(const UIRoot& screens) {
    const Ref<InGameUI> hud = GameMaster::gm->inGameUi;
    const bool isPageTurning = hud && IsShown(hud->openNextPageCutscene);
    return isPageTurning || IsShown(screens.guiEvent) ||
           IsAnyOpen<GameOverPanel, InteractableItemUI, BossUI, CheatItemsPanel, EndWorldPanel, DeathResurrectionUI,
                     PlayGamePanel>(screens);
}

// Returns whether the heroes can be seen in their room, and one of them is alive.
bool IsRoomPlayed() {
    if (!IsAnyHeroAlive()) return false;
    const World& world = *World::FindInstance();
    return !IsMapOpen(world) && !world.IsPageLoading();
}

// Returns whether the game is paused already. A friend's pause doesn't count: this player may open the menu, too.
bool IsPausedAlready(const GameOptions& options) {
    const bool isHeldStill = Time::IsPaused() || Time::Scale() == 0; // the scale tells it a frame earlier
    return isHeldStill && !options.isRemotePause;
}

bool IsFriendAtWindow() {
    const Ref<InteractableItemUI> window = IsPlayedOnline() ? InteractableItemUI::Shown() : nullptr;
    return window && !window->IsOurs();
}

// What can keep the friend online from playing.
struct FriendsDelay {
    bool hasPaused = false, isLoading = false, hasToContinue = false;
};

// Without a friend online nothing does.
FriendsDelay FindFriendsDelay() {
    const Ref<TorvexMultiplayer> hub = TorvexMultiplayer::Get();
    const bool isOnline = hub && hub->isOnlineMultiplayer;
    if (!isOnline) return {};
    return {.hasPaused = hub->isOtherPlayerPaused,
            .isLoading = hub->remotePlayerGameState == GameState::LoadingWorld,
            .hasToContinue = hub->remotePlayerGameState == GameState::AwaitingForContinue};
}

// Whoever joins is at his desk for a moment before he loads the run.
bool IsFriendAboutToLoad() {
    const Ref<TorvexMultiplayer> hub = TorvexMultiplayer::Get();
    return hub && hub->isOnlineMultiplayer && hub->isAwaitingForClientLoading;
}
}

// Returns whether the game can pause now, with the menu or with a notice that a friend is waited for.
bool GameOptions::canOpenPauseMenu() const {
    const Ref<UIRoot> screens = UIRoot::Get();
    const Ref<MainMenu> menu = screens ? screens->MainMenu() : nullptr;
    if (!menu || !screens->PauseMenuPanel()) return false;
    const bool isMenuOpen = menu->GetActualPanel() != Panel::None;
    if (isMenuOpen || blockInput || IsPausedAlready(*this)) return false;
    return IsRoomPlayed() && !IsScreenTaken(*screens);
}

// Holds the game still if it can pause now. The arguments are reasons to wait for a friend online, of which a notice
// tells this player. If none is true, it is he who pauses, and he gets the menu.
void GameOptions::PauseGame(bool hasFriendPaused, bool isFriendLoading, bool hasFriendToContinue) {
    if (!canOpenPauseMenu()) return;
    isRemotePause = hasFriendPaused; // these are kept until EndPausesOfPeer finds them gone
    isLoadingPause = isFriendLoading;
    isAwaitingForContinuePause = hasFriendToContinue;

    UIRoot::Get()->PauseMenuPanel()->shouldAnimateLogo = true;
    if (const char* reason = WhyFriendIsWaitedFor(*this))
        PauseWithNotice(reason);
    else
        PauseWithMenu();
}

// Holds the game still while the friend online can't play: he has paused, is loading, or has yet to press a key. If
// this player has to press one as well, nobody needs to wait.
void GameOptions::OnlinePauseIfNeeded() {
    const Ref<TorvexMultiplayer> hub = TorvexMultiplayer::Get();
    const bool isOnline = hub && hub->isOnlineMultiplayer;
    if (!isOnline || Time::IsPaused() || IsPageOnItsWay(*hub)) return;

    const FriendsDelay delay = FindFriendsDelay();
    const bool isThisPlayerReady = GameMaster::gm->GetGameState() != GameState::AwaitingForContinue;
    const bool isFriendWaitedFor = delay.hasPaused || delay.isLoading || (delay.hasToContinue && isThisPlayerReady);
    if (isFriendWaitedFor) PauseGame(delay.hasPaused, delay.isLoading, delay.hasToContinue);
}

// Pauses the game and shows the statistics, from which the way back leads into the game.
void GameOptions::OpenStatsPanel() {
    const Ref<UIRoot> screens = UIRoot::Get();
    if (!canOpenPauseMenu() || !screens->StatsPanel()) return;
    PauseForThisPlayer(*this);
    screens->PauseMenuPanel()->Object().SetActive(false); // the pause has opened it
    screens->MainMenu()->SetFormerPanel(Panel::None);     // or the way back would lead there
    screens->MainMenu()->GoToPanel(Panel::Stats);
}

// A window that a friend has opened holds this player's game still, too. The friend may have gone away from it, so
// after a while a notice offers a way out. It goes when the window closes.
void GameOptions::WatchPeersWindow() {
    const bool wasNoticeDue = peersWindowTime_ > kLongestPurchase;
    peersWindowTime_ = IsFriendAtWindow() ? peersWindowTime_ + Time::UnscaledDelta() : 0;
    const bool isNoticeDue = peersWindowTime_ > kLongestPurchase;

    if (isNoticeDue && !wasNoticeDue) ShowWait("OnlineSessionStatus.AwaitingForTheOtherPlayerToContinue");
    if (wasNoticeDue && !isNoticeDue) HideWait();
}

// Called in each frame. Several of these steps may want to pause the game, but once it is paused, the later ones can't.
// So this player's own wish comes first: else he might get the notice for his friend, and no menu.
void GameOptions::UpdatePauses() {
    const bool isPauseAskedFor = WasPressedByAnyHero("Pause") || Input::WasPressed(Key::Escape) || steamOverlayPause;
    if (isPauseAskedFor) PauseForThisPlayer(*this);
    EndPausesOfPeer();
    OnlinePauseIfNeeded();
    WatchPeersWindow();
    PauseForWhoIsAway();
    const bool areStatsAskedFor = WasPressedByAnyHero("Hero Stats") || steamOverlayPause;
    if (areStatsAskedFor) OpenStatsPanel();
}

// Ends the pause once a reason to wait for the friend is gone. If another is left, OnlinePauseIfNeeded pauses again.
void GameOptions::EndPausesOfPeer() {
    const FriendsDelay delay = FindFriendsDelay();
    const bool hasPauseEnded = isRemotePause && !delay.hasPaused;
    const bool hasLoadingEnded = isLoadingPause && !delay.isLoading && !IsFriendAboutToLoad();
    const bool hasContinued = isAwaitingForContinuePause && !delay.hasToContinue;
    if (hasPauseEnded) isRemotePause = false;
    if (hasLoadingEnded) isLoadingPause = false;
    if (hasContinued) isAwaitingForContinuePause = false;
    if (hasPauseEnded || hasLoadingEnded || hasContinued) HideWait(); // which ends the pause
}

// Called when the player goes to another window, or comes back. The game waits for him, unless he is a developer.
void GameOptions::FocusChanged(bool hasFocus) {
    QualityAdjuster::hasFocus = hasFocus;
    isPauseOwed_ = !hasFocus && !DeveloperTools::automateLoading && !BuildVersion::runsInEditor;
    PauseForWhoIsAway();
}

// He may have gone while a page loads, a film plays or a window closes. Then the game waits for him as soon as it can.
void GameOptions::PauseForWhoIsAway() {
    if (!isPauseOwed_ || IsPlayedOnline() || !canOpenPauseMenu()) return;
    isPauseOwed_ = false;
    PauseForThisPlayer(*this);
}

// Only builds for developers have the cheats. On a pad two buttons open them that are held together.
void GameOptions::OpenCheatsIfAsked() {
    if (!GameData::FindInstance()->BuildVersion()->isDevBuild) return;
    const Ref<InputPlayer> hands = SessionData::FindInstance()->activePlayers.at(0)->controller;
    const bool isAskedByPad = hands && hands->IsHeld("Pause") && hands->IsHeld("Swap Weapons");
    const bool isAskedByKey = Input::WasPressed(Key::H);
    if (!isAskedByPad && !isAskedByKey) return;
    if (const Ref<CheatsPanel> cheats = UIRoot::Get()->CheatsPanel()) cheats->Object().SetActive(true);
}
