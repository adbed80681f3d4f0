// How an online session begins and ends, for its host and for a client, and what happens to a hero whose player leaves.
#include "combat/combo_system.h"
#include "coop/lobby/lobby_requests.h"
#include "coop/messages/session_messages.h"
#include "coop/overlays/ui_online_session_notification.h"
#include "coop/overlays/ui_online_session_status.h"
#include "coop/torvex_multiplayer.h"
#include "core/run/run_life_cycle.h"
#include "core/run/session_data.h"
#include "core/start/common_elements_loader.h"
#include "devtools/on_screen_log.h"
#include "engine/log.h"
#include "hero/placing.h"
#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"
#include "ui/modes/change_difficulty_panel.h"
#include "ui/panels/game_over_panel.h"
#include "ui/panels/main_menu.h"
#include "ui/panels/pause_menu_panel.h"
#include "ui/popups/overlay_popup.h"
#include "ui/ui_root.h"
#include "world/world.h"
#include "world/world_map.h"

namespace {
using Mode = GameData::GameMode;

void Notify(const char* key, const std::string& name = "") {
    if (const Ref<UIRoot> screens = UIRoot::Get())
        screens->UIOnlineSessionNotification()->EnableAndSetMessage(key, name);
}

void TakeBackOwnMode() {
    GameData& data = *GameData::FindInstance();
    data.gameMode = data.gameModeSetBeforeJoiningOnlineSession;
    ChangeDifficultyPanel::SetCustomHeadAccordingToGameMode();
    GameplayTools::SetGlobalValues(); // the host may have slowed the game down
}

// Dresses the hero as this device's player likes him: he wore what his player on the other device had chosen.
void TakeBackOwnLook(PlatformerCharacter2D& hero) {
    hero.ReinitializeAfterGenderChange();
    hero.remoteChosenGender = hero.chosenGender;
    hero.ApplyCustomization();
}

// A client's ink goes into the purse of the normal mode, whatever was played.
void BringHomeInk() {
    GameData& data = *GameData::FindInstance();
    if (data.inkGainedWhileCoopClient <= 0) return;
    data.gameMode = Mode::Normal;
    data.ink() = CappedSum(data.ink(), std::exchange(data.inkGainedWhileCoopClient, 0));
    data.InstantlyCalculateAllSkillPoints();
    TakeBackOwnMode();
}
}

void TorvexMultiplayer::CreateNewSession(MultiplayerMode mode) {
    OnScreenLog::Add("TorvexMultiplayer.CreateNewSession");
    MultiplayerLobby& lobby = *Lobby();
    lobby.isHost = true;
    multiplayerMode = mode;
    highestPing = 0;
    if (mode == MultiplayerMode::Local || !lobby.service.IsReady()) return;
    OnlineRequestsModule& requests = *OnlineRequestsModule::Get();
    requests.AddRequest(requests.createLobbyRequest = std::make_shared<CreateLobbyRequest>());
}

void TorvexMultiplayer::EndCurrentSession() {
    OnScreenLog::Add("Leaving current game!");
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->players) {
        hero->inventory->readInventoryJson.clear();
        hero->inventory->Clear(false);
    }
    LeaveSession();
}

// Whoever isn't playing yet has to confirm it, or he would begin a run alone and wait for his friend there.
void TorvexMultiplayer::TellThatNobodyCanJoin() {
    if (!UIRoot::Get()) return;
    if (GameMaster::gm->GetGameState() == GameMaster::GameState::Gameplay)
        return Notify("OnlineSessionNotification.NotHosting");
    UIRoot::Get()->overlayPopup->Show("OnlineSessionNotification.NotHostingYet", "MainMenu.SideButton.Continue", "",
                                      true);
}

void TorvexMultiplayer::ConnectionLost() {
    if (multiplayerMode == MultiplayerMode::Local) return;
    if (HasJoined()) return DisconnectPlayer(0, true);
    TellThatNobodyCanJoin();
    if (CommonElementsLoader::isMainMenu) return EndCurrentSession();
    // The run of a host goes on with everything it has.
    if (SessionData::FindInstance()->IsRemotePlayerConnected()) DisconnectPlayer(1, false);
    LeaveSession();
}

void TorvexMultiplayer::LeaveSession() {
    const bool wasClient = HasJoined();
    const SessionData& session = *SessionData::FindInstance();
    hpWhenLeft.clear();
    multiplayerMode = MultiplayerMode::Local;
    ClearSessionState();
    isAwaitingForWorldData = hasNextWorldData = KickRequestReceived = isRunUnreadable = false;
    if (MultiplayerLobby* lobby = Lobby()) {
        lobby->LeaveLobby();
        lobby->isHost = true; // from here on controllers and ink are those of a game of its own
    }

    for (const Ref<PlatformerCharacter2D>& hero : session.players) {
        hero->isLocalPlayer = true;
        hero->playerInfo = {};
        hero->lastReceivedObjectPositionMessageFrame = 0;
        if (wasClient || hero->playerIndex == 1) TakeBackOwnLook(*hero);
    }
    // Whoever quits a run lets the other hero go there.
    if (CommonElementsLoader::isMainMenu && session.IsCoOp()) GameMaster::SetCoopActive(false, {}, false);
    GameMaster::AssignAllControllersToPlayer(0);
    if (wasClient) {
        GameData::CleanJsons();                               // they are the host's
        GameData::FindInstance()->continuingLastGame = false; // he may have been about to read them
        GameData::FindInstance()->GetSessionStats();
        SessionData::FindInstance()->heroStats.Initialize(); // in his own mode others would be records
        TakeBackOwnMode();
        BringHomeInk();
    }
    if (const Ref<World> world = World::FindInstance(); world && world->worldMap)
        world->worldMap->GeneratePlayerIcons();
    if (GameMaster::gm && GameMaster::gm->inputEventSystem) GameMaster::gm->inputEventSystem->SetActive(true);
}

void TorvexMultiplayer::ClearSessionState() {
    for (bool* flag : {&isOtherPlayerPaused, &needToShowClientJoinedNotification, &restartGameRequestReceived,
                       &clientIsAwaitingToBeAddedToSession, &clientNeedsInitialWorldData, &clientNeedsNextPageWorldData,
                       &isAwaitingForClientLoading})
        *flag = false;
    remotePlayerGameState = GameMaster::GameState::Unknown;
}

void TorvexMultiplayer::DisconnectPlayer(int playerIndex, bool showDisconnectedNotification) {
    if (HasJoined() && UIRoot::Get() && UIRoot::Get()->TellsHowItEnds()) return; // which needs no host
    OnScreenLog::Add(
        Join("TorvexMultiplayer.Disconnect Player ", playerIndex, " isHost=", IsHost() ? "True" : "False"));
    PlatformerCharacter2D& hero = *SessionData::FindInstance()->players.at(size_t(playerIndex));
    if (showDisconnectedNotification && IsHost())
        Notify("OnlineSessionNotification.PlayerLeft", hero.playerInfo.userName);
    else if (showDisconnectedNotification)
        Notify(KickRequestReceived ? "OnlineSessionNotification.YouHaveBeenBanned"
               : isRunUnreadable   ? "OnlineSessionNotification.GamesDiffer"
                                   : "OnlineSessionNotification.HostLeft");
    if (!hero.isDead) hero.playerData.Health = std::max(1, hero.playerData.Health); // Death may just be asking him
    hpWhenLeft[hero.playerInfo.userName] = float(hero.playerData.Health);
    hero.playerInfo.playerId = 0;
    hero.lastReceivedObjectPositionMessageFrame = 0; // the next peer counts its frames from its own start
    hero.comboSystem->ResetCombo();
    if (IsHost()) {
        GameMaster::SetCoopActive(false, {}, true); // the run notes by his name who has left
        hero.playerInfo.userName.clear();
        EndWaitForClient();
        return ClearSessionState();
    }
    OnScreenLog::Add("The host has left!");
    GameMaster::gm->ForceQuitToMainMenu();
}

void TorvexMultiplayer::HandleKickRequests() {
    if (IsClient() && (KickRequestReceived || isRunUnreadable)) DisconnectPlayer(0, true);
    KickRequestReceived = isRunUnreadable = false;
}

// Who stays behind dead has lost the run, unless his friend has won it or brought them to the next page.
void TorvexMultiplayer::HandleOnlyAlivePlayerDisconnect() {
    SessionData& session = *SessionData::FindInstance();
    if (!session.IsNobodyLeft() || !UIRoot::Get() || CommonElementsLoader::isMainMenu) return;
    const Ref<World> world = World::FindInstance();
    if (!session.IsWon() && !(world && world->IsPageOver())) return GameMaster::GoToGameOverScreen(session.player);
    session.Revive(session.player);
    PlaceHero(*session.player, session.players[1]->Position());
}

void TorvexMultiplayer::HandleRestartRequest() {
    if (IsHost() || !restartGameRequestReceived || isAwaitingForWorldData) return;
    restartGameRequestReceived = false;
    UIRoot::Get()->GameOverPanel()->PlayAgainAction();
}

void RestartGameMessage::Process() {
    TorvexMultiplayer& hub = *TorvexMultiplayer::Get();
    hub.isAwaitingForWorldData = hub.restartGameRequestReceived = true;
    hub.hasNextWorldData = false;
    PauseMenuPanel::GiveWay();
    GameMaster::gm->DeactivateUI();
    UIOnlineSessionStatus& notice = *UIRoot::Get()->onlineSessionStatusUi;
    notice.EnableAndSetMessage("OnlineSessionStatus.AwaitingForHostToLoadLevels");
    GameMaster::gm->Pause(notice.Object()); // until the new page is there
}
