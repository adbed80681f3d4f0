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

// The menu opens on a page of its own. Another one may still be open below it, such as the list of games when the
// friend's run began behind that: its way back would lead to the title.
void OpenMenu(MainMenu& menu, Panel panel) {
    for (const Ref<SceneObject>& screen : menu.screens->Children()) screen->SetActive(false);
    menu.Object().SetActive(true);
    menu.GoToPanel(panel);
}

void ShowWait(const char* key) {
    Ref<UIOnlineSessionStatus> notice = UIRoot::Get()->onlineSessionStatusUi;
    if (key)
        notice->EnableAndSetMessage(key);
    else if (notice)
        notice->Object().SetActive(false);
}
}

bool GameOptions::canOpenPauseMenu() const {
    Ref<UIRoot> screens = UIRoot::Get();
    Ref<MainMenu> menu = screens ? screens->MainMenu() : nullptr;
    if (!menu || !screens->PauseMenuPanel() || menu->GetActualPanel() != Panel::None || blockInput) return false;
    if ((Time::IsPaused() || Time::Scale() == 0) && !isRemotePause) return false; // nor in a pause's first frame
    const auto& alive = SessionData::FindInstance()->alivePlayers;
    if (alive.empty() || alive[0]->isDead) return false;

    Ref<World> world = World::FindInstance();
    if (world->worldMap && world->worldMap->canvas && world->worldMap->canvas->IsEnabled()) return false;
    if (world->needToLoadLevels && world->canStartLoading && !world->isDoneLoading) return false;
    Ref<InGameUI> hud = GameMaster::gm->inGameUi;
    if (IsShown(screens->guiEvent) || (hud && IsShown(hud->openNextPageCutscene))) return false;
    return !IsAnyOpen<GameOverPanel, InteractableItemUI, BossUI, CheatItemsPanel, EndWorldPanel, DeathResurrectionUI,
                      PlayGamePanel>(*screens);
}

void GameOptions::PauseGame(bool isRemotePause_, bool isLoadingPause_, bool isAwaitingForContinuePause_) {
    if (!canOpenPauseMenu()) return;
    Ref<UIRoot> screens = UIRoot::Get();
    screens->PauseMenuPanel()->shouldAnimateLogo = true;
    isRemotePause = isRemotePause_;
    isLoadingPause = isLoadingPause_;
    isAwaitingForContinuePause = isAwaitingForContinuePause_;
    const bool waits = isRemotePause || isLoadingPause || isAwaitingForContinuePause;
    GameMaster::gm->Pause(waits ? screens->onlineSessionStatusUi->Object() : screens->MainMenu()->Object());

    if (isRemotePause) return ShowWait("OnlineSessionStatus.OtherPlayerPaused");
    if (isLoadingPause) return ShowWait("OnlineSessionStatus.ClientIsLoading");
    if (isAwaitingForContinuePause) return ShowWait("OnlineSessionStatus.AwaitingForTheOtherPlayerToContinue");
    OpenMenu(*screens->MainMenu(), Panel::Pause);
    ShowWait(nullptr);
    GamePauseMessage::Send(true);
}

void GameOptions::OnlinePauseIfNeeded() {
    Ref<TorvexMultiplayer> hub = TorvexMultiplayer::Get();
    if (!hub || !hub->isOnlineMultiplayer || Time::IsPaused() || hub->clientNeedsInitialWorldData ||
        hub->clientNeedsNextPageWorldData || hub->isAwaitingForWorldData)
        return;
    bool isLoading = hub->remotePlayerGameState == GameState::LoadingWorld;
    bool isAwaiting = hub->remotePlayerGameState == GameState::AwaitingForContinue;
    if (hub->isOtherPlayerPaused || isLoading ||
        (isAwaiting && GameMaster::gm->GetGameState() != GameState::AwaitingForContinue))
        PauseGame(hub->isOtherPlayerPaused, isLoading, isAwaiting);
}

void GameOptions::OpenStatsPanel() {
    Ref<UIRoot> screens = UIRoot::Get();
    if (!canOpenPauseMenu() || !screens->StatsPanel()) return;
    PauseGame(false, false, false);
    screens->PauseMenuPanel()->Object().SetActive(false);
    screens->MainMenu()->SetFormerPanel(Panel::None); // leaving the statistics leads back to the game
    screens->MainMenu()->GoToPanel(Panel::Stats);
}

// A player who has left a window open and gone away must not hold the other one for ever.
void GameOptions::WatchPeersWindow() {
    const Ref<InteractableItemUI> window = IsPlayedOnline() ? InteractableItemUI::Shown() : nullptr;
    const bool waited = peersWindowTime_ > kLongestPurchase;
    peersWindowTime_ = window && !window->IsOurs() ? peersWindowTime_ + Time::UnscaledDelta() : 0;
    const bool waits = peersWindowTime_ > kLongestPurchase;
    if (waits != waited) ShowWait(waits ? "OnlineSessionStatus.AwaitingForTheOtherPlayerToContinue" : nullptr);
}

void GameOptions::UpdatePauses() {
    if (WasPressedByAnyHero("Pause") || Input::WasPressed(Key::Escape) || steamOverlayPause)
        PauseGame(false, false, false);
    EndPausesOfPeer();
    OnlinePauseIfNeeded();
    WatchPeersWindow();
    PauseForWhoIsAway();
    if (WasPressedByAnyHero("Hero Stats") || steamOverlayPause) OpenStatsPanel();
}

void GameOptions::EndPausesOfPeer() {
    Ref<TorvexMultiplayer> hub = TorvexMultiplayer::Get();
    bool isOnline = hub && hub->isOnlineMultiplayer;
    auto endWhen = [&](bool& pause, bool isOver) {
        if (!pause || (isOnline && !isOver)) return;
        pause = false;
        ShowWait(nullptr);
    };
    GameState peer = hub ? hub->remotePlayerGameState : GameState::Unknown;
    endWhen(isRemotePause, hub && !hub->isOtherPlayerPaused);
    // Whoever joins is at his desk for a moment before he loads the run.
    endWhen(isLoadingPause, hub && peer != GameState::LoadingWorld && !hub->isAwaitingForClientLoading);
    endWhen(isAwaitingForContinuePause, peer != GameState::AwaitingForContinue);
}

void GameOptions::FocusChanged(bool hasFocus) {
    QualityAdjuster::hasFocus = hasFocus;
    isPlayerAway_ = !hasFocus && !DeveloperTools::automateLoading && !BuildVersion::runsInEditor;
    PauseForWhoIsAway();
}

// He may have gone while a page loads, a film plays or a window closes. Then the game waits for him as soon as it can.
void GameOptions::PauseForWhoIsAway() {
    if (!isPlayerAway_ || IsPlayedOnline() || !canOpenPauseMenu()) return;
    isPlayerAway_ = false; // he is waited for
    PauseGame(false, false, false);
}

void GameOptions::OpenCheatsIfAsked() {
    if (!GameData::FindInstance()->BuildVersion()->isDevBuild) return;
    Ref<InputPlayer> controller = SessionData::FindInstance()->activePlayers.at(0)->controller;
    bool isChord = controller && controller->IsHeld("Pause") && controller->IsHeld("Swap Weapons");
    if ((isChord || Input::WasPressed(Key::H)) && UIRoot::Get()->CheatsPanel())
        UIRoot::Get()->CheatsPanel()->Object().SetActive(true);
}
