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

// Kills the hero who has just joined if he had left dead, or if nobody was alive: joining saves no run that is lost.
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
    GameMaster::SetCoopActive(true, noController, /*online=*/true); // he joins the run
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

// A client that waits for the run gets no messages, except for these two, which tell it why it has to wait.
void TellWaitingClient(GameMaster::GameState reason, bool isPaused) {
    GameStateMessage& state = GameStateMessage::instance();
    state.GameMasterGameState = int(reason);
    state.WriteAlsoToWaitingClient();
    GamePauseMessage& pause = GamePauseMessage::instance();
    pause.pauseActive = isPaused;
    pause.WriteAlsoToWaitingClient();
}

// The second hero gets the client's name now, because the host's player is soon told by it who has come.
void AnnounceClient(const RoomMember& client) {
    TakeName(*SessionData::FindInstance()->players.at(TorvexMultiplayer::kClientsHero), client);
    TorvexMultiplayer::Get()->needToShowClientJoinedNotification = true;
}

// What was noted about messages to and from an earlier client doesn't hold for this one.
void ForgetFormerConnection(PlatformerCharacter2D& clientsHero) {
    TorvexMultiplayer::Get()->updateFrequency = TorvexMultiplayer::kUsualUpdateFrequency; // it rises on a slow line
    clientsHero.lastReceivedObjectPositionMessageFrame = 0; // counted from the start of the client's program
}

// How things stand in this host's game, besides the run itself.
void DescribeGame() {
    GameJoinedMessage::Send();
    GameStateMessage::Send();
    CashSharingModeMessage::Send();
    EasyModeSettingsMessage::Send();
    PlayerCustomizationMessage::Send(*SessionData::FindInstance()->player);
}

// The client that has asked to play gets the second hero, and learns how things stand. Nothing happens if somebody else
// has that hero. If the client has him itself, because it asks once more, it keeps him.
void LetClientPlay(const RoomMember& client) {
    PlatformerCharacter2D& hero = *SessionData::FindInstance()->players.at(TorvexMultiplayer::kClientsHero);
    const bool isHeroFree = !hero.IsConnected();
    const bool isTakenByAnother = !isHeroFree && hero.playerInfo.playerId != client.number;
    if (isTakenByAnother) return;
    if (isHeroFree) Admit(hero, client);
    ForgetFormerConnection(hero);
    DescribeGame();
}

// The host's mode will take the place of this player's, who gets his own back when the session ends. Some modes lend
// the hero a look, and that goes with the mode.
void PutOwnModeAside() {
    GameData& data = *GameData::FindInstance();
    data.gameModeSetBeforeJoiningOnlineSession = data.gameMode;
    if (const Ref<CustomizeHeroUI> looks = CustomizeHeroUI::Find()) looks->TakeOffBorrowedLook();
}

// The hero is the host's from now on. Whatever that player uses, here the hero counts as one with a pad, because all
// others aim at this device's mouse.
void GiveToHost(PlatformerCharacter2D& hero) {
    const std::optional<RoomMember> host = FindMember(TorvexMultiplayer::Lobby()->service.HostNumber());
    if (host) TakeName(hero, *host);
    hero.isLocalPlayer = false;
    hero.usesPad = true;
}

// This device's player steers the second hero, with all its controllers, and begins with him like with a new one.
void TakeSecondHero(PlatformerCharacter2D& hero) {
    hero.isLocalPlayer = true;
    hero.inventory->Clear(/*leaveBlessings=*/false);
    hero.ReinitializeAfterGenderChange(); // whatever his gender: it gives him the gun with which each hero begins
    GameMaster::AssignAllControllersToPlayer(TorvexMultiplayer::kClientsHero);
    hero.usesPad = GameOptions::FindInstance()->isUsingPad;
}

// The host sends it as soon as its game can be interrupted. Until then this client's player reads that it is joining.
void AskForRun(TorvexMultiplayer& hub) {
    RequestGameStateMessage::Send();
    UIRoot::Get()->onlineSessionStatusUi->EnableAndSetMessage("OnlineSessionStatus.JoiningSession");
    hub.isAwaitingForWorldData = true;
}

// The first hero still wears what this device's player has chosen. The host hears of it, and the second hero gets it.
void DressSecondHeroLike(const PlatformerCharacter2D& firstHero) {
    PlayerCustomizationMessage::Send(firstHero);
    GameplayTools::SetupMPClientCustomization();
}
}

std::optional<RoomMember> FindMember(int number) {
    const std::vector<RoomMember> members = TorvexMultiplayer::Lobby()->service.Members();
    const auto found = std::ranges::find(members, number, &RoomMember::number);
    return found == members.end() ? std::nullopt : std::optional(*found);
}

void TakeName(PlatformerCharacter2D& hero, const RoomMember& member) {
    hero.playerInfo.userName = member.name;
    if (TorvexMultiplayer::IsPlayerNameInvalid(hero)) hero.playerInfo.userName = Join("Player ", hero.playerIndex + 1);
}

// Called when this device has entered a host's room. Its player gives up the first hero and gets the second one, and
// the host is asked for the run in which they will play.
void TorvexMultiplayer::SessionJoined() {
    PlatformerCharacter2D& firstHero = *SessionData::FindInstance()->players.at(kHostsHero);
    highestPing = 0;          // of an earlier session
    hasPageComeEarly = false; // from this host nothing has come yet
    PutOwnModeAside();
    GiveToHost(firstHero);
    TakeSecondHero(*SessionData::FindInstance()->players.at(kClientsHero));
    AskForRun(*this);
    DressSecondHeroLike(firstHero);
}

// A client asks to play. On the title it gets the second hero at once, and the run later. In the middle of a run it
// waits for both (see SendClientWorldData).
void RequestGameStateMessage::Process() {
    const std::optional<RoomMember> client = FindWhoAskedLast();
    if (!client) return;
    AnnounceClient(*client);
    TorvexMultiplayer& hub = *TorvexMultiplayer::Get();
    const bool isOnTitle = CommonElementsLoader::isMainMenu;
    if (isOnTitle)
        LetClientPlay(*client);
    else
        hub.clientIsAwaitingToBeAddedToSession = true;
    hub.clientNeedsInitialWorldData = true; // last, because until it has the run no more messages are sent to it
}

// A boss, the story or a pause may keep the client waiting for a while. Now and then it is told which.
void RequestGameStateMessage::SayWhatHostIsDoing() {
    if (Time::Frame() % kNewsEvery != 0) return;
    const bool isPaused = IsPauseTheReason();
    TellWaitingClient(ReasonOfWait(isPaused), isPaused);
}

// Returns the client that has asked to play, or none if it has left. There is only one message of this kind, and it
// keeps its sender until somebody else asks.
std::optional<RoomMember> RequestGameStateMessage::FindWhoAskedLast() const {
    return FindMember(sender);
}

// Called when a client that has asked in the middle of a run can join it at last.
void RequestGameStateMessage::HandleGameStateRequest() {
    if (const std::optional<RoomMember> client = FindWhoAskedLast()) LetClientPlay(*client);
}
