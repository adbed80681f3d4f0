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

// Leaving and coming back heals nobody: who was here before, by his name, gets the health with which he left.
void GiveHealthFromLastTime(PlatformerCharacter2D& hero) {
    const std::map<std::string, float>& hpWhenLeft = TorvexMultiplayer::Get()->hpWhenLeft;
    const auto left = hpWhenLeft.find(hero.playerInfo.userName);
    if (left != hpWhenLeft.end()) hero.playerData.Health = int(left->second);
}

bool IsAnybodyAlive() {
    const PlatformerCharacter2D& first = *SessionData::FindInstance()->alivePlayers.at(0);
    return !first.isDead; // when all are dead, that list still has one of them
}

// Kills the hero who has just joined if he had left dead. He dies, too, if nobody was alive any more: joining saves no
// run that is lost.
void KillIfAlreadyLost(PlatformerCharacter2D& hero) {
    const bool hadLeftDead = hero.playerData.Health < 1;
    const bool mustDie = hadLeftDead || !IsAnybodyAlive();
    if (!hero.isDead && mustDie) GameMaster::gm->KillPlayer(hero);
}

// Hands the second hero to a player who has just come. He gets his name first, because that tells whether he was here
// before. The health with which he left comes after joining, which also sets it.
void Admit(PlatformerCharacter2D& hero, const RoomMember& member) {
    const Ref<Controller> noController; // he has his own, on the other device
    hero.isLocalPlayer = false;
    TakeName(hero, member);
    hero.playerInfo.playerId = member.number;
    hero.fragsCount = 0;
    GameMaster::SetCoopActive(true, noController, /*online=*/true);
    GiveHealthFromLastTime(hero);
    KillIfAlreadyLost(hero);
}

// Returns what this host is doing, because that is why the client has to wait for the run. If it simply plays, a boss
// or some event is in the way. If it pauses, the client is told so beside this.
GameMaster::GameState ReasonOfWait(bool isPaused) {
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

// Tells a client that waits for the run why it has to. While `clientNeedsInitialWorldData` is set, all messages to it
// are dropped, so it isn't set for these two.
void TellWaitingClient(GameMaster::GameState reason, bool isPaused) {
    TorvexMultiplayer& hub = *TorvexMultiplayer::Get();
    GameStateMessage& state = GameStateMessage::instance();
    state.GameMasterGameState = int(reason);
    hub.clientNeedsInitialWorldData = false;
    state.Write();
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

// Until now this device's player had the first hero, who still looks as he likes. The host is told of that look, and
// then the second hero gets it.
void MoveOwnLookToSecondHero(const PlatformerCharacter2D& firstHero) {
    PlayerCustomizationMessage::Send(firstHero);
    GameplayTools::SetupMPClientCustomization();
}

// The host's mode will take the place of this player's, who gets his own back when the session ends. Some modes lend
// the hero a look, and that goes with the mode.
void PutOwnModeAside() {
    GameData& data = *GameData::FindInstance();
    data.gameModeSetBeforeJoiningOnlineSession = data.gameMode;
    if (const Ref<CustomizeHeroUI> looks = CustomizeHeroUI::Find()) looks->TakeOffBorrowedLook();
}

// The first hero is the host's from now on. This device's player steers the second one, with all its controllers, and
// begins with him like with a new hero.
void TakeSecondHero(PlatformerCharacter2D& friendsHero, PlatformerCharacter2D& ownHero) {
    friendsHero.isLocalPlayer = false;
    ownHero.isLocalPlayer = true;
    ownHero.inventory->Clear(/*leaveBlessings=*/false);
    ownHero.ReinitializeAfterGenderChange(); // gives him the gun and the items that each hero begins with
    GameMaster::AssignAllControllersToPlayer(TorvexMultiplayer::kClientsHero);
    ownHero.usesPad = GameOptions::FindInstance()->isUsingPad;
    friendsHero.usesPad = true; // who uses one doesn't aim at the mouse, which is this player's
}
}

void TakeName(PlatformerCharacter2D& hero, const RoomMember& member) {
    hero.playerInfo.userName = member.name;
    if (TorvexMultiplayer::IsPlayerNameInvalid(hero)) hero.playerInfo.userName = Join("Player ", hero.playerIndex + 1);
}

// Called when this device has entered a host's room. It takes the second hero, asks the host for the run, and waits.
void TorvexMultiplayer::SessionJoined() {
    const SessionData& session = *SessionData::FindInstance();
    PlatformerCharacter2D& friendsHero = *session.players.at(kHostsHero);
    PlatformerCharacter2D& ownHero = *session.players.at(kClientsHero);
    highestPing = 0;          // of an earlier session
    hasPageComeEarly = false; // this, too
    PutOwnModeAside();
    const std::optional<RoomMember> host = FindMember(Lobby()->service.HostNumber());
    if (host) TakeName(friendsHero, *host);
    TakeSecondHero(friendsHero, ownHero);
    RequestGameStateMessage::Send();
    MoveOwnLookToSecondHero(/*firstHero=*/friendsHero);
    UIRoot::Get()->onlineSessionStatusUi->EnableAndSetMessage("OnlineSessionStatus.JoiningSession");
    isAwaitingForWorldData = true;
}

// A client asks to play. On the title it gets the second hero at once, and the run later. In the middle of a run it
// waits for both (see SendClientWorldData).
void RequestGameStateMessage::Process() {
    const std::optional<RoomMember> member = FindMember(sender);
    if (!member) return;
    TorvexMultiplayer& hub = *TorvexMultiplayer::Get();
    TakeName(*SessionData::FindInstance()->players.at(TorvexMultiplayer::kClientsHero), *member);
    hub.needToShowClientJoinedNotification = true; // with that name
    const bool isOnTitle = CommonElementsLoader::isMainMenu;
    if (isOnTitle)
        HandleGameStateRequest();
    else
        hub.clientIsAwaitingToBeAddedToSession = true;
    hub.clientNeedsInitialWorldData = true; // last, because all messages are dropped while the client needs the run
}

// A boss, the story or a pause may keep the client waiting for a while. Now and then it is told which.
void RequestGameStateMessage::SayWhatHostIsDoing() {
    if (Time::Frame() % kNewsEvery != 0) return;
    const bool isPaused = IsPauseTheReason();
    TellWaitingClient(ReasonOfWait(isPaused), isPaused);
}

bool RequestGameStateMessage::HasLeft() const {
    return !FindMember(sender);
}

// Gives the second hero to the client that has asked to play, maybe a while ago, and tells it how things stand.
void RequestGameStateMessage::HandleGameStateRequest() {
    const int whoAskedLast = sender; // this message keeps its sender until somebody else asks
    const std::optional<RoomMember> client = FindMember(whoAskedLast);
    if (!client) return; // it has left meanwhile
    PlatformerCharacter2D& hero = *SessionData::FindInstance()->players.at(TorvexMultiplayer::kClientsHero);
    const bool isHeroFree = !hero.IsConnected();
    const bool isTakenByAnother = !isHeroFree && hero.playerInfo.playerId != client->number;
    if (isTakenByAnother) return;

    // The line to the client before may have been slower.
    TorvexMultiplayer::Get()->updateFrequency = TorvexMultiplayer::kUsualUpdateFrequency;
    if (isHeroFree) Admit(hero, *client);
    hero.lastReceivedObjectPositionMessageFrame = 0; // it counts from the start of the client's program
    DescribeGame();
}
