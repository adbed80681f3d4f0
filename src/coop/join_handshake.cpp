// How a client gets into a host's game: it asks, and the host gives it the second hero and says how things stand. The
// run itself follows in world_transfer.cpp.
#include "common/current.h"
#include "coop/lobby/online_requests.h"
#include "coop/messages/session_messages.h"
#include "coop/overlays/ui_online_session_status.h"
#include "coop/torvex_multiplayer.h"
#include "core/run/run_life_cycle.h"
#include "core/run/session_data.h"
#include "core/settings/game_options.h"
#include "core/start/common_elements_loader.h"
#include "engine/log.h"
#include "engine/time.h"
#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"
#include "ui/looks/customize_hero_ui.h"
#include "ui/ui_root.h"
#include "world/level.h"

namespace {
constexpr int kNewsEvery = 30; // frames

std::optional<RoomMember> FindMember(int number) {
    const std::vector<RoomMember> members = TorvexMultiplayer::Lobby()->service.Members();
    const auto found = std::ranges::find(members, number, &RoomMember::number);
    return found == members.end() ? std::nullopt : std::optional(*found);
}

// Leaving and coming back heals nobody.
void TakeUpHealth(PlatformerCharacter2D& hero) {
    const std::map<std::string, float>& hpWhenLeft = TorvexMultiplayer::Get()->hpWhenLeft;
    const auto left = hpWhenLeft.find(hero.playerInfo.userName);
    if (left != hpWhenLeft.end()) hero.playerData.Health = int(left->second);
}

// Who left dead stays dead, and nobody brings a fallen friend back to life by joining him.
void FallIfNeeded(PlatformerCharacter2D& hero) {
    const PlatformerCharacter2D& firstAlive = *SessionData::FindInstance()->alivePlayers.at(0);
    const bool isNobodyAlive = firstAlive.isDead; // that list is never empty, and then names a dead hero
    const bool mustFall = hero.playerData.Health < 1 || isNobodyAlive;
    if (!hero.isDead && mustFall) GameMaster::gm->KillPlayer(hero);
}

// Hands the second hero to a player who has just come.
void Admit(PlatformerCharacter2D& hero, const RoomMember& member) {
    constexpr bool kOnline = true;
    hero.isLocalPlayer = false;
    TakeName(hero, member);
    hero.playerInfo.playerId = member.number;
    hero.fragsCount = 0;
    GameMaster::SetCoopActive(true, {}, kOnline);
    TakeUpHealth(hero);
    FallIfNeeded(hero);
}

// What the client is told while it waits for the run. In the middle of play there is always a reason for the wait.
GameMaster::GameState WhatHostIsDoing(bool isPaused) {
    using enum GameMaster::GameState;
    const GameMaster::GameState state = GameMaster::gm->GetGameState();
    const std::shared_ptr<Level> room = CurrentRoom();
    const bool isPlaying = room && state == Gameplay && !isPaused;
    if (!isPlaying) return state;
    const bool isInBossRoom = room->HasBoss() || room->isMainBossLevel;
    return isInBossRoom ? BossFight : SpecialEvent;
}

// Returns whether the client waits only because the host pauses: the run could be sent otherwise.
bool IsPauseTheReason() {
    const bool isInRoom = CurrentRoom() && GameMaster::gm->GetGameState() == GameMaster::GameState::Gameplay;
    return isInRoom && Time::Scale() == 0 && GameData::CanSaveAndQuit();
}

// While `clientNeedsInitialWorldData` is set, no message goes out. These two do all the same.
void TellWaitingClient(GameMaster::GameState state, bool isPaused) {
    TorvexMultiplayer& hub = *TorvexMultiplayer::Get();
    hub.clientNeedsInitialWorldData = false;
    GameStateMessage& news = GameStateMessage::instance();
    news.GameMasterGameState = int(state);
    news.Write();
    GamePauseMessage::Send(isPaused);
    hub.clientNeedsInitialWorldData = true;
}

// How things stand in this host's game, besides the run itself.
void DescribeGame() {
    GameJoinedMessage::Send();
    GameStateMessage::Send();
    CashSharingModeMessage::Send();
    EasyModeSettingsMessage::Send();
    PlayerCustomizationMessage::Send(*SessionData::FindInstance()->player);
}

// The host's mode will take the place of this player's, who gets his own back when the session ends.
void RememberOwnMode() {
    GameData& data = *GameData::FindInstance();
    data.gameModeSetBeforeJoiningOnlineSession = data.gameMode;
    if (const Ref<CustomizeHeroUI> looks = CustomizeHeroUI::Find()) looks->TakeOffBorrowedLook(); // a mode may lend one
}

// He has only what each hero begins with.
void MakeNew(PlatformerCharacter2D& hero) {
    constexpr bool kKeepBlessings = true;
    hero.inventory->Clear(!kKeepBlessings);
    hero.ReinitializeAfterGenderChange(); // also gives him those things
}

// The first hero is the host's from now on. This device's player steers the second one, with all its controllers.
void TakeSecondHero(PlatformerCharacter2D& friendsHero, PlatformerCharacter2D& ownHero) {
    friendsHero.isLocalPlayer = false;
    ownHero.isLocalPlayer = true;
    MakeNew(ownHero);
    ownHero.AssignController();
    GameMaster::AssignAllControllersToPlayer(TorvexMultiplayer::kClientsHero);
    friendsHero.usesPad = true; // he aims where the host says, and not at this device's mouse
    ownHero.usesPad = GameOptions::FindInstance()->isUsingPad;
}
}

void TakeName(PlatformerCharacter2D& hero, const RoomMember& member) {
    hero.playerInfo.userName = member.name;
    if (TorvexMultiplayer::IsPlayerNameInvalid(hero)) hero.playerInfo.userName = Join("Player ", hero.playerIndex + 1);
}

// This device has entered a host's room. It gets ready to play the second hero there, asks for the run, and waits.
void TorvexMultiplayer::SessionJoined() {
    const SessionData& session = *SessionData::FindInstance();
    PlatformerCharacter2D& friendsHero = *session.players.at(kHostsHero);
    PlatformerCharacter2D& ownHero = *session.players.at(kClientsHero);
    highestPing = 0; // an earlier session may have left that
    hasNextWorldData = false;
    RememberOwnMode();
    const std::optional<RoomMember> host = FindMember(Lobby()->service.HostNumber());
    if (host) TakeName(friendsHero, *host);
    TakeSecondHero(friendsHero, ownHero);

    RequestGameStateMessage::Send();
    PlayerCustomizationMessage::Send(*session.player); // the first hero still wears what was chosen here
    GameplayTools::SetupMPClientCustomization();       // and now the second one does, too
    UIRoot::Get()->onlineSessionStatusUi->EnableAndSetMessage("OnlineSessionStatus.JoiningSession");
    isAwaitingForWorldData = true;
}

// A client asks to play. On the title it gets the second hero at once. In the middle of a run it has to wait for a
// moment in which the run can be sent (see SendClientWorldData).
void RequestGameStateMessage::Process() {
    const std::optional<RoomMember> member = FindMember(sender);
    if (!member) return;
    TakeName(*SessionData::FindInstance()->players.at(TorvexMultiplayer::kClientsHero), *member);
    TorvexMultiplayer& hub = *TorvexMultiplayer::Get();
    hub.needToShowClientJoinedNotification = true;
    const bool isOnTitle = CommonElementsLoader::isMainMenu;
    if (isOnTitle)
        HandleGameStateRequest();
    else
        hub.clientIsAwaitingToBeAddedToSession = true;
    hub.clientNeedsInitialWorldData = true; // last of all: from here on nothing is sent before the run
}

// A boss, the story or a pause may keep the client waiting for a while. Now and then it is told which.
void RequestGameStateMessage::SayWhatHostIsDoing() {
    if (Time::Frame() % kNewsEvery != 0) return;
    const bool isPaused = IsPauseTheReason();
    TellWaitingClient(WhatHostIsDoing(isPaused), isPaused);
}

bool RequestGameStateMessage::HasLeft() const {
    return !FindMember(sender);
}

// Gives the second hero to the client that has asked last, and tells it how things stand. It may have asked a while
// ago: this message keeps its sender until somebody else asks.
void RequestGameStateMessage::HandleGameStateRequest() {
    const int client = sender;
    const std::optional<RoomMember> member = FindMember(client);
    PlatformerCharacter2D& hero = *SessionData::FindInstance()->players.at(TorvexMultiplayer::kClientsHero);
    const bool isTakenByAnother = hero.IsConnected() && hero.playerInfo.playerId != client;
    if (!member || isTakenByAnother) return;

    // The line to the client before may have been slower.
    TorvexMultiplayer::Get()->updateFrequency = TorvexMultiplayer::kUsualUpdateFrequency;
    if (!hero.IsConnected()) Admit(hero, *member);
    hero.lastReceivedObjectPositionMessageFrame = 0; // it counts from the start of the client's program
    DescribeGame();
}
