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

// This device's player has the mode again that he had before he joined a host, and all that depends on the mode.
void TakeBackOwnMode() {
    GameData& data = *GameData::FindInstance();
    data.gameMode = data.gameModeSetBeforeJoiningOnlineSession;
    ChangeDifficultyPanel::SetCustomHeadAccordingToGameMode(); // a mode may lend a head
    GameplayTools::SetGlobalValues();                          // the host may have slowed the game down
}

// Adds the ink to that of the normal mode, where it becomes hero levels at once. The profile only reaches the ink and
// levels of the mode that is set, so that is the normal one meanwhile.
void PayIntoNormalPurse(GameData& data, int ink) {
    const Mode modeBefore = data.gameMode;
    data.gameMode = Mode::Normal;
    data.ink() = CappedSum(data.ink(), ink);
    data.InstantlyCalculateAllSkillPoints();
    data.gameMode = modeBefore;
}

// A client keeps the ink that it has earned, whatever mode its host has played.
void BringHomeInk() {
    GameData& data = *GameData::FindInstance();
    const int earned = data.inkGainedWhileCoopClient;
    if (earned <= 0) return;
    data.inkGainedWhileCoopClient = 0;
    PayIntoNormalPurse(data, earned);
}

// On the title the second hero goes at once. In a run he goes when it is quit.
void SendSecondHeroAwayOnTitle() {
    const bool isHeThere = SessionData::FindInstance()->IsCoOp();
    if (CommonElementsLoader::isMainMenu && isHeThere) GameMaster::SetCoopActive(false, {}, /*online=*/false);
}

// The hero was played on the other device, and was as its player liked him. Now he is made anew for this device's
// player, who may have chosen the other gender.
void MakeAnewForOwnPlayer(PlatformerCharacter2D& hero) {
    hero.remoteChosenGender = hero.chosenGender; // what the other player had chosen no longer counts
    hero.ReinitializeAfterGenderChange();
    hero.ApplyCustomization();
}

// Both heroes are played on this device again, and look as its player likes them.
void TakeBackHeroes(bool wasClient) {
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->players) {
        hero->isLocalPlayer = true;
        hero->playerInfo = {}; // of a player on the other device
        hero->lastReceivedObjectPositionMessageFrame = 0;
        const bool isHostsOwn = !wasClient && hero->playerIndex == TorvexMultiplayer::kHostsHero; // he stays as he is
        if (!isHostsOwn) MakeAnewForOwnPlayer(*hero);
    }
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

// This device was a client. Its player gets his own profile back, and keeps the records and the ink of the session.
void TakeBackOwnProfile() {
    ForgetHostsRun();
    StoreRecords(); // while the host's mode is still set, because they were set in that one
    BringHomeInk();
    TakeBackOwnMode();
}

// Tells the player why his friend doesn't play with him any more.
void TellWhyFriendIsGone(const TorvexMultiplayer& hub, const std::string& friendsName) {
    if (TorvexMultiplayer::IsHost())
        Notify("OnlineSessionNotification.PlayerLeft", friendsName);
    else if (hub.KickRequestReceived)
        Notify("OnlineSessionNotification.YouHaveBeenBanned");
    else if (hub.isRunUnreadable)
        Notify("OnlineSessionNotification.GamesDiffer");
    else
        Notify("OnlineSessionNotification.HostLeft");
}

// The hero's player has gone, and another one may take the hero. Whoever comes back gets the health with which he has
// left, so that leaving heals nobody. That is found by his name, so the hero still has to have it here.
void LetPlayerGo(PlatformerCharacter2D& hero) {
    int& health = hero.playerData.Health;
    const bool isBargainingWithDeath = !hero.isDead && health < 1;
    if (isBargainingWithDeath) health = 1; // he may still win his life back, so he leaves alive
    TorvexMultiplayer::Get()->hpWhenLeft[hero.playerInfo.userName] = float(health);
    hero.playerInfo.playerId = 0;
    hero.lastReceivedObjectPositionMessageFrame = 0; // the next peer counts its frames from its own start
    hero.comboSystem->ResetCombo();
}

// Returns whether this client is on the last pages of a run, which need no host.
bool CanStayWithoutHost() {
    return TorvexMultiplayer::HasJoined() && UIRoot::Get() && UIRoot::Get()->TellsHowItEnds();
}

// On a client, which can't go on without its host.
void ReturnToTitle(PlatformerCharacter2D& hostsHero) {
    LetPlayerGo(hostsHero);
    OnScreenLog::Add("The host has left!");
    GameMaster::gm->ForceQuitToMainMenu();
}

// Whatever this device has heard as a client, or has waited for, no longer counts.
void ClearClientState(TorvexMultiplayer& hub) {
    hub.isAwaitingForWorldData = false;
    hub.hasPageComeEarly = false;
    hub.KickRequestReceived = false;
    hub.isRunUnreadable = false;
}

// Leaves the room that both devices were in. Whoever plays by himself is his own host.
void LeaveRoom() {
    MultiplayerLobby* lobby = TorvexMultiplayer::Lobby();
    if (!lobby) return;
    lobby->LeaveLobby();
    lobby->isHost = true;
}

// Ends all that has to do with the other device. From here on this one counts as a host.
void BecomeOwnHost(TorvexMultiplayer& hub) {
    hub.hpWhenLeft.clear();
    hub.multiplayerMode = TorvexMultiplayer::MultiplayerMode::Local;
    hub.ClearSessionState();
    ClearClientState(hub);
    LeaveRoom();
}

bool IsRunOrPageWon() {
    const Ref<World> world = World::FindInstance();
    return SessionData::FindInstance()->IsWon() || (world && world->IsPageOver());
}

void ReviveWhereFriendWas(const Ref<PlatformerCharacter2D>& hero) {
    SessionData& session = *SessionData::FindInstance();
    session.Revive(hero);
    PlaceHero(*hero, session.players[TorvexMultiplayer::kClientsHero]->Position());
}

void RedrawHeroesOnMap() {
    const Ref<World> world = World::FindInstance();
    if (world && world->worldMap) world->worldMap->GeneratePlayerIcons();
}

// The game stands still behind a notice, which is hidden when the new run's first page has come.
void HoldGameForNewRun() {
    PauseMenuPanel::GiveWay();
    GameMaster::gm->DeactivateUI();
    UIOnlineSessionStatus& notice = *UIRoot::Get()->onlineSessionStatusUi;
    notice.EnableAndSetMessage("OnlineSessionStatus.AwaitingForHostToLoadLevels");
    GameMaster::gm->Pause(notice.Object()); // until it is hidden
}

// Asks the server for a room, in which a friend can join this host.
void AskForRoom() {
    OnlineRequestsModule& requests = *OnlineRequestsModule::Get();
    requests.createLobbyRequest = std::make_shared<CreateLobbyRequest>();
    requests.AddRequest(requests.createLobbyRequest);
}

void LetMenusHearInput() {
    if (GameMaster::gm && GameMaster::gm->inputEventSystem) GameMaster::gm->inputEventSystem->SetActive(true);
}
}

// Called when a run begins, or goes on, whose host is this device. Without a server, or in a local run, no friend can
// join it, and it is played all the same.
void TorvexMultiplayer::CreateNewSession(MultiplayerMode mode) {
    OnScreenLog::Add("TorvexMultiplayer.CreateNewSession");
    MultiplayerLobby& lobby = *Lobby();
    lobby.isHost = true;
    multiplayerMode = mode;
    highestPing = 0; // of the last session
    const bool canFriendJoin = mode != MultiplayerMode::Local && lobby.service.IsReady();
    if (canFriendJoin) AskForRoom();
}

// Ends the session together with the run: the heroes also lose all their items. Where the run is to go on, LeaveSession
// ends the session alone.
void TorvexMultiplayer::EndCurrentSession() {
    OnScreenLog::Add("Leaving current game!");
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->players) {
        hero->inventory->readInventoryJson.clear(); // items of a stored run that he was about to get
        hero->inventory->Clear(/*leaveBlessings=*/false);
    }
    LeaveSession();
}

// Tells this host's player that no friend can come. If he isn't playing yet, a window holds the game until he has read
// it: else he would begin a run alone, and wait there for his friend.
void TorvexMultiplayer::TellThatNobodyCanJoin() {
    if (!UIRoot::Get()) return;
    const bool isPlaying = GameMaster::gm->GetGameState() == GameMaster::GameState::Gameplay;
    if (isPlaying) return Notify("OnlineSessionNotification.NotHosting");
    UIRoot::Get()->overlayPopup->Show("OnlineSessionNotification.NotHostingYet", "MainMenu.SideButton.Continue",
                                      /*keyCancel=*/"", /*pauseGame=*/true);
}

// Called when the line to the room server is closed, or when the host has left a client that still waited for the run.
void TorvexMultiplayer::ConnectionLost() {
    const bool isInSession = multiplayerMode != MultiplayerMode::Local;
    if (!isInSession) return; // LeaveSession has ended it, and then hung up itself
    if (HasJoined())
        DisconnectPlayer(kHostsHero, /*showDisconnectedNotification=*/true); // and return to the title
    else
        EndHosting();
}

// No friend can reach this host any more. If it is in a run, that goes on.
void TorvexMultiplayer::EndHosting() {
    TellThatNobodyCanJoin();
    const bool isInRun = !CommonElementsLoader::isMainMenu;
    if (isInRun)
        PlayOnAlone();
    else
        EndCurrentSession(); // no run goes on for which the heroes would need their items
}

// On a host in its run, whose player has been told that nobody can join any more. The friend goes out of the run, and
// the session ends. The run goes on with everything that the heroes have.
void TorvexMultiplayer::PlayOnAlone() {
    const bool hasFriend = SessionData::FindInstance()->IsRemotePlayerConnected();
    if (hasFriend) DisconnectPlayer(kClientsHero, /*showDisconnectedNotification=*/false);
    LeaveSession();
}

// From now on this device plays by itself: both heroes are its own, and a client gets its profile back.
void TorvexMultiplayer::LeaveSession() {
    const bool wasClient = HasJoined(); // asked now, because the next step changes the answer
    BecomeOwnHost(*this); // first, because looks, controllers and ink are then those of this device's own game
    TakeBackHeroes(wasClient);
    SendSecondHeroAwayOnTitle();
    GameMaster::AssignAllControllersToPlayer(kHostsHero);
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

// The player of this hero has gone already, and this device does what follows from that. A host plays on without him. A
// client returns to its title, except from the last pages of a run, which need no host.
void TorvexMultiplayer::DisconnectPlayer(int playerIndex, bool showDisconnectedNotification) {
    if (CanStayWithoutHost()) return;
    OnScreenLog::Add(
        Join("TorvexMultiplayer.Disconnect Player ", playerIndex, " isHost=", IsHost() ? "True" : "False"));
    PlatformerCharacter2D& whoLeft = *SessionData::FindInstance()->players.at(size_t(playerIndex));
    if (showDisconnectedNotification) TellWhyFriendIsGone(*this, whoLeft.playerInfo.userName);
    if (IsClient())
        ReturnToTitle(whoLeft);
    else
        PlayOnWithoutClient(whoLeft);
}

// On a host, whose game may also have stood still until the client had loaded the page.
void TorvexMultiplayer::PlayOnWithoutClient(PlatformerCharacter2D& clientsHero) {
    LetPlayerGo(clientsHero);
    GameMaster::SetCoopActive(false, {}, /*online=*/true);
    clientsHero.playerInfo.userName.clear(); // not before, because the run notes by his name who has left
    EndWaitForClient();
    ClearSessionState();
}

// The host has sent this player away, or plays a run that this game can't read.
void TorvexMultiplayer::HandleKickRequests() {
    const bool mustLeave = KickRequestReceived || isRunUnreadable;
    if (IsClient() && mustLeave) DisconnectPlayer(kHostsHero, /*showDisconnectedNotification=*/true);
    KickRequestReceived = false; // not before, because DisconnectPlayer tells the player which of the two it was
    isRunUnreadable = false;
}

// Called when the friend has left. If only he was alive, the run is lost. But if he has won it, or come to the end of
// the page, the first hero lives again and goes on from there.
void TorvexMultiplayer::HandleOnlyAlivePlayerDisconnect() {
    const Ref<PlatformerCharacter2D> whoStays = SessionData::FindInstance()->player;
    const bool wasOnlyFriendAlive = whoStays->isDead;
    const bool isInRun = UIRoot::Get() && !CommonElementsLoader::isMainMenu;
    if (!isInRun || !wasOnlyFriendAlive) return;
    if (IsRunOrPageWon())
        ReviveWhereFriendWas(whoStays);
    else
        GameMaster::GoToGameOverScreen(whoStays);
}

// Called in each frame. When the host has begun a new run, this client waits for its first page. Once that has come
// (see WorldStateMessage), it begins the run, too, as if its player had pressed the button for playing again.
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
    hub.hasPageComeEarly = false; // what has come before is of the old run
    HoldGameForNewRun();
}
