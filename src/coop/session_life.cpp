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

constexpr bool kTellPlayer = true; // that the other one has gone

void Notify(const char* key, const std::string& name = "") {
    if (const Ref<UIRoot> screens = UIRoot::Get())
        screens->UIOnlineSessionNotification()->EnableAndSetMessage(key, name);
}

// This device's player has the mode again that he had before he joined a host, and all that depends on the mode.
void TakeBackOwnMode() {
    GameData& data = *GameData::FindInstance();
    data.gameMode = data.gameModeSetBeforeJoiningOnlineSession;
    ChangeDifficultyPanel::SetCustomHeadAccordingToGameMode(); // a mode may lend a head
    GameplayTools::SetGlobalValues();                          // the host may have slowed the game down
}

// Dresses the hero as this device's player likes him: he wore what his player on the other device had chosen.
void TakeBackOwnLook(PlatformerCharacter2D& hero) {
    hero.ReinitializeAfterGenderChange();
    hero.remoteChosenGender = hero.chosenGender;
    hero.ApplyCustomization();
}

// Pays ink into the purse of the normal mode, and turns it into levels there. Each mode has a purse and levels of its
// own, and the profile only reaches those of the mode that is set.
void PayIntoNormalMode(int ink) {
    GameData& data = *GameData::FindInstance();
    data.gameMode = Mode::Normal;
    data.ink() = CappedSum(data.ink(), ink);
    data.InstantlyCalculateAllSkillPoints();
}

// A client keeps the ink that it has earned. Whatever mode was played, it counts for the normal one.
void BringHomeInk() {
    int& gained = GameData::FindInstance()->inkGainedWhileCoopClient;
    if (gained <= 0) return;
    const int ink = gained;
    gained = 0;
    PayIntoNormalMode(ink);
    TakeBackOwnMode(); // paying has changed it
}

// The hero is played on this device again, and no other device's player is known for him.
void TakeBackHero(PlatformerCharacter2D& hero) {
    hero.isLocalPlayer = true;
    hero.playerInfo = {};
    hero.lastReceivedObjectPositionMessageFrame = 0;
}

// On the title the second hero goes at once. In a run he goes when it is quit.
void SendSecondHeroAwayOnTitle() {
    const bool isHeThere = SessionData::FindInstance()->IsCoOp();
    if (CommonElementsLoader::isMainMenu && isHeThere) GameMaster::SetCoopActive(false, {}, /*online=*/false);
}

// Both heroes are this device's again, and look as its player likes them.
void TakeBackHeroes(bool wasClient) {
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->players) {
        TakeBackHero(*hero);
        const bool isHostsOwn = !wasClient && hero->playerIndex == TorvexMultiplayer::kHostsHero;
        if (!isHostsOwn) TakeBackOwnLook(*hero); // a host's own hero has worn it all the time
    }
    SendSecondHeroAwayOnTitle();
    GameMaster::AssignAllControllersToPlayer(TorvexMultiplayer::kHostsHero); // the first one
}

// The texts of the run that the host has sent.
void ForgetHostsRun() {
    GameData::CleanJsons();
    GameData::FindInstance()->continuingLastGame = false; // it may have been about to read them
}

// Stores the records of the session, as those of the mode that is set. Its counts then begin anew, or they would become
// records of the next mode, too.
void StoreRecords() {
    GameData::FindInstance()->GetSessionStats(); // stores each record that the run has set
    SessionData::FindInstance()->heroStats.Initialize();
}

// This device was a client. Its player keeps his records and the ink that he has earned, and is back in his own
// profile. The records come first, because they are of the host's mode, which is still set.
void TakeBackOwnProfile() {
    ForgetHostsRun();
    StoreRecords();
    TakeBackOwnMode();
    BringHomeInk();
}

// For a client, whose session ends because its host is gone or has sent it away, or because the games differ.
void TellWhyItEnds(const TorvexMultiplayer& hub) {
    if (hub.KickRequestReceived)
        Notify("OnlineSessionNotification.YouHaveBeenBanned");
    else if (hub.isRunUnreadable)
        Notify("OnlineSessionNotification.GamesDiffer");
    else
        Notify("OnlineSessionNotification.HostLeft");
}

// Coming back heals nobody, so this notes with how much health the hero's player leaves.
void NoteHealth(PlatformerCharacter2D& hero) {
    // Who is alive without health is still bargaining with Death. He leaves alive.
    if (!hero.isDead) hero.playerData.Health = std::max(1, hero.playerData.Health);
    TorvexMultiplayer::Get()->hpWhenLeft[hero.playerInfo.userName] = float(hero.playerData.Health);
}

// Makes the hero free for another player.
void LetPlayerGo(PlatformerCharacter2D& hero) {
    NoteHealth(hero);
    hero.playerInfo.playerId = 0;
    hero.lastReceivedObjectPositionMessageFrame = 0; // the next peer counts its frames from its own start
    hero.comboSystem->ResetCombo();
}

// On a client, which can't go on without its host.
void ReturnToTitle(PlatformerCharacter2D& hostsHero) {
    LetPlayerGo(hostsHero);
    OnScreenLog::Add("The host has left!");
    GameMaster::gm->ForceQuitToMainMenu();
}

void PlayOnWithout(PlatformerCharacter2D& clientsHero) {
    LetPlayerGo(clientsHero);
    GameMaster::SetCoopActive(false, {}, /*online=*/true);
    clientsHero.playerInfo.userName.clear(); // not before, because the run notes by his name who has left
}

void StopWaitingForHost(TorvexMultiplayer& hub) {
    hub.isAwaitingForWorldData = false;
    hub.hasNextWorldData = false;
    hub.KickRequestReceived = false;
    hub.isRunUnreadable = false;
}

// Leaves the room that both devices were in. Whoever plays by himself is his own host, so controllers and ink are those
// of a game of his own from here on.
void LeaveRoom() {
    MultiplayerLobby* lobby = TorvexMultiplayer::Lobby();
    if (!lobby) return;
    lobby->LeaveLobby();
    lobby->isHost = true;
}

void RedrawHeroesOnMap() {
    const Ref<World> world = World::FindInstance();
    if (world && world->worldMap) world->worldMap->GeneratePlayerIcons();
}

void LetMenusHearInput() {
    if (GameMaster::gm && GameMaster::gm->inputEventSystem) GameMaster::gm->inputEventSystem->SetActive(true);
}
}

// A run begins, or goes on, whose host is this device. Unless it is local, a room is opened that a friend can join.
void TorvexMultiplayer::CreateNewSession(MultiplayerMode mode) {
    OnScreenLog::Add("TorvexMultiplayer.CreateNewSession");
    MultiplayerLobby& lobby = *Lobby();
    lobby.isHost = true;
    multiplayerMode = mode;
    highestPing = 0; // of the last session
    const bool canFriendJoin = mode != MultiplayerMode::Local && lobby.service.IsReady();
    if (!canFriendJoin) return;
    OnlineRequestsModule& requests = *OnlineRequestsModule::Get();
    requests.createLobbyRequest = std::make_shared<CreateLobbyRequest>();
    requests.AddRequest(requests.createLobbyRequest);
}

// Ends the session and the run with it, so the heroes also lose their items. LeaveSession only ends the session.
void TorvexMultiplayer::EndCurrentSession() {
    OnScreenLog::Add("Leaving current game!");
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->players) {
        hero->inventory->readInventoryJson.clear(); // those of a stored run that he was about to get
        hero->inventory->Clear(/*leaveBlessings=*/false);
    }
    LeaveSession();
}

// Whoever isn't playing yet has to confirm it, or he would begin a run alone and wait for his friend there.
void TorvexMultiplayer::TellThatNobodyCanJoin() {
    if (!UIRoot::Get()) return;
    const bool isPlaying = GameMaster::gm->GetGameState() == GameMaster::GameState::Gameplay;
    if (isPlaying) return Notify("OnlineSessionNotification.NotHosting");
    constexpr std::string_view kNoCancel = "";
    UIRoot::Get()->overlayPopup->Show("OnlineSessionNotification.NotHostingYet", "MainMenu.SideButton.Continue",
                                      kNoCancel, /*pauseGame=*/true);
}

// Called when the line to the room server broke, or when the host has left a client that was still waiting for the run.
// For a client that is like a host that has left: it returns to the title, and that ends the session.
void TorvexMultiplayer::ConnectionLost() {
    if (multiplayerMode == MultiplayerMode::Local) return;
    if (HasJoined()) return DisconnectPlayer(kHostsHero, kTellPlayer);
    TellThatNobodyCanJoin();
    const bool isInRun = !CommonElementsLoader::isMainMenu;
    if (isInRun)
        PlayOnAlone();
    else
        EndCurrentSession();
}

// On a host in its run: the session ends, and the run goes on with everything that the heroes have.
void TorvexMultiplayer::PlayOnAlone() {
    const bool hasFriend = SessionData::FindInstance()->IsRemotePlayerConnected();
    if (hasFriend) DisconnectPlayer(kClientsHero, !kTellPlayer);
    LeaveSession();
}

// Whether host or client, this device then plays by itself: both heroes are its own, and a client gets its profile
// back. The room is left before that, because what they get depends on whether this device is a host.
void TorvexMultiplayer::LeaveSession() {
    const bool wasClient = HasJoined(); // nobody can tell any more once the room is left
    hpWhenLeft.clear();
    multiplayerMode = MultiplayerMode::Local;
    ClearSessionState();
    StopWaitingForHost(*this);
    LeaveRoom();

    TakeBackHeroes(wasClient);
    if (wasClient) TakeBackOwnProfile();
    RedrawHeroesOnMap();
    LetMenusHearInput(); // play had switched that off
}

// The friend is gone, and nothing is known of him or expected from him any more.
void TorvexMultiplayer::ClearSessionState() {
    remotePlayerGameState = GameMaster::GameState::Unknown;
    isOtherPlayerPaused = false;
    restartGameRequestReceived = false;
    clientIsAwaitingToBeAddedToSession = false;
    clientNeedsInitialWorldData = false;
    clientNeedsNextPageWorldData = false;
    isAwaitingForClientLoading = false;
    needToShowClientJoinedNotification = false;
}

// Called when the player of this hero has gone, to go on without him. A host plays on. A client can't, and returns to
// its title. Only one whose run is over stays where it is, because the last pages need no host.
void TorvexMultiplayer::DisconnectPlayer(int playerIndex, bool showDisconnectedNotification) {
    const bool isOnLastPages = UIRoot::Get() && UIRoot::Get()->TellsHowItEnds();
    const bool needsNoHost = HasJoined() && isOnLastPages;
    if (needsNoHost) return;
    OnScreenLog::Add(
        Join("TorvexMultiplayer.Disconnect Player ", playerIndex, " isHost=", IsHost() ? "True" : "False"));
    PlatformerCharacter2D& whoLeft = *SessionData::FindInstance()->players.at(size_t(playerIndex));
    if (IsClient()) {
        if (showDisconnectedNotification) TellWhyItEnds(*this);
        ReturnToTitle(whoLeft);
    } else {
        if (showDisconnectedNotification) Notify("OnlineSessionNotification.PlayerLeft", whoLeft.playerInfo.userName);
        PlayOnWithout(whoLeft);
        EndWaitForClient();
        ClearSessionState();
    }
}

// The host has sent this player away, or plays a run that this game can't read.
void TorvexMultiplayer::HandleKickRequests() {
    const bool mustLeave = KickRequestReceived || isRunUnreadable;
    if (IsClient() && mustLeave) DisconnectPlayer(kHostsHero, kTellPlayer);
    KickRequestReceived = false;
    isRunUnreadable = false;
}

// Called when a friend has left. If the hero who stays is dead, only the friend lived, and the run is lost. But if he
// has won it or brought them to the next page, the hero who stays is revived.
void TorvexMultiplayer::HandleOnlyAlivePlayerDisconnect() {
    SessionData& session = *SessionData::FindInstance();
    const bool isInRun = UIRoot::Get() && !CommonElementsLoader::isMainMenu;
    const bool isWhoStaysDead = session.IsNobodyLeft(); // he alone takes part by now
    if (!isInRun || !isWhoStaysDead) return;
    const Ref<World> world = World::FindInstance();
    const bool hasFriendMadeIt = session.IsWon() || (world && world->IsPageOver());
    const Ref<PlatformerCharacter2D> whoStays = session.player;
    if (hasFriendMadeIt) {
        session.Revive(whoStays);
        PlaceHero(*whoStays, session.players[kClientsHero]->Position()); // where the friend was last
    } else {
        GameMaster::GoToGameOverScreen(whoStays);
    }
}

// The host has begun a new run, and its first page has come by now: this client begins it, too, as if its player had
// chosen to play again.
void TorvexMultiplayer::HandleRestartRequest() {
    const bool canBegin = IsClient() && restartGameRequestReceived && !isAwaitingForWorldData;
    if (!canBegin) return;
    restartGameRequestReceived = false;
    UIRoot::Get()->GameOverPanel()->PlayAgainAction();
}

// The host begins a new run. This client waits for the first page, and HandleRestartRequest then begins it here.
void RestartGameMessage::Process() {
    TorvexMultiplayer& hub = *TorvexMultiplayer::Get();
    hub.restartGameRequestReceived = true;
    hub.isAwaitingForWorldData = true;
    hub.hasNextWorldData = false; // what has come before is of the old run
    PauseMenuPanel::GiveWay();
    GameMaster::gm->DeactivateUI();
    UIOnlineSessionStatus& notice = *UIRoot::Get()->onlineSessionStatusUi;
    notice.EnableAndSetMessage("OnlineSessionStatus.AwaitingForHostToLoadLevels");
    GameMaster::gm->Pause(notice.Object()); // until the new page is there
}
