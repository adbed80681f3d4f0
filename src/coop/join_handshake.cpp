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

// Who left dead comes back dead, and nobody brings a fallen friend back to life by joining him.
void FallIfNeeded(PlatformerCharacter2D& hero) {
    const bool wasDead = hero.playerData.Health < 1;
    const bool mustFall = wasDead || !IsAnybodyAlive();
    if (!hero.isDead && mustFall) GameMaster::gm->KillPlayer(hero);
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
    FallIfNeeded(hero);
}

// Returns why the client has to wait for the run. If the host simply plays, a boss or some event is in the way.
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

// No message goes out while a client waits for the run, which is when `clientNeedsInitialWorldData` is set. What it is
// told about that wait does all the same.
void TellWaitingClient(GameMaster::GameState reason, bool isPaused) {
    bool& holdsMessagesBack = TorvexMultiplayer::Get()->clientNeedsInitialWorldData;
    holdsMessagesBack = false;
    GameStateMessage& news = GameStateMessage::instance();
    news.GameMasterGameState = int(reason);
    news.Write();
    GamePauseMessage::Send(isPaused);
    holdsMessagesBack = true;
}

// How things stand in this host's game, besides the run itself.
void DescribeGame() {
    GameJoinedMessage::Send();
    GameStateMessage::Send();
    CashSharingModeMessage::Send();
    EasyModeSettingsMessage::Send();
    PlayerCustomizationMessage::Send(*SessionData::FindInstance()->player);
}

// The host's mode will take the place of this player's, who gets his own back when the session ends. Some modes lend
// the hero a look, and that goes with the mode.
void PutOwnModeAside() {
    GameData& data = *GameData::FindInstance();
    data.gameModeSetBeforeJoiningOnlineSession = data.gameMode;
    if (const Ref<CustomizeHeroUI> looks = CustomizeHeroUI::Find()) looks->TakeOffBorrowedLook();
}

// The hero loses all items and blessings, and gets what each hero begins with.
void MakeNew(PlatformerCharacter2D& hero) {
    hero.inventory->Clear(/*leaveBlessings=*/false);
    hero.ReinitializeAfterGenderChange(); // gives him the gun and the items of the beginning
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

// The player has chosen a look for the first hero, who still wears it. The host is told of it while he does, and then
// the second hero gets it.
void MoveOwnLookToSecondHero(const PlatformerCharacter2D& firstHero) {
    PlayerCustomizationMessage::Send(firstHero);
    GameplayTools::SetupMPClientCustomization();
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
    highestPing = 0;          // of an earlier session
    hasNextWorldData = false; // this, too
    PutOwnModeAside();
    const std::optional<RoomMember> host = FindMember(Lobby()->service.HostNumber());
    if (host) TakeName(friendsHero, *host);
    TakeSecondHero(friendsHero, ownHero);
    RequestGameStateMessage::Send();
    MoveOwnLookToSecondHero(*session.player);
    UIRoot::Get()->onlineSessionStatusUi->EnableAndSetMessage("OnlineSessionStatus.JoiningSession");
    isAwaitingForWorldData = true;
}

// A client asks to play. On the title it gets the second hero at once, and the run later. In the middle of a run it
// waits for both (see SendClientWorldData). No message goes out before the run, so what says that is set last.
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
    hub.clientNeedsInitialWorldData = true;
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

// Gives the second hero to the client that has asked last, and tells it how things stand. It may have asked a while
// ago: this message keeps its sender until somebody else asks.
void RequestGameStateMessage::HandleGameStateRequest() {
    const std::optional<RoomMember> client = FindMember(sender);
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
