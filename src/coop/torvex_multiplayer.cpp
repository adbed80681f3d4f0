#include "coop/torvex_multiplayer.h"

#include "common/current.h"
#include "coop/lobby/online_requests.h"
#include "coop/messages/item_messages.h"
#include "coop/messages/session_messages.h"
#include "core/run/session_data.h"
#include "engine/log.h"
#include "engine/scenes/scene.h"
#include "engine/time.h"
#include "hero/platformer_character_2d.h"
#include "npcs/window_actions.h"
#include "world/persistent_object.h"
#include "world/world.h"

namespace {
constexpr int kSlowPing = 1500;    // milliseconds
constexpr double kLostPing = 10;   // seconds
constexpr double kLongestWay = 10; // seconds from one room to the next, when that one still has to be loaded
constexpr int kPingEvery = 60;     // frames
constexpr float kBetweenSteps = 5; // seconds until the positions of enemies become rarer again
constexpr int kRarest = 10;        // the highest updateFrequency

void ForEachHero(const auto& act) {
    if (Ref<SessionData> session = SessionData::FindInstance())
        for (const Ref<PlatformerCharacter2D>& hero : session->players) act(*hero);
}

// `lastTimeReceivedMessage` counts for how many seconds a hero's device has been silent. In an opening nobody waits for
// a friend whose device has been so for a while (see IsSilent).
void CountSilence() {
    ForEachHero([](PlatformerCharacter2D& hero) { hero.lastTimeReceivedMessage += Time::UnscaledDelta(); });
}
// The count begins anew when something comes from the device.
void EndSilenceOf(int sender) {
    ForEachHero([&](PlatformerCharacter2D& hero) {
        if (hero.playerInfo.playerId == sender) hero.lastTimeReceivedMessage = 0;
    });
}

// The host's next page may have come before this client began to wait for it. Then the wait is over: the screens that
// lead to that page go on as soon as `isAwaitingForWorldData` is false.
void EndWaitIfPageIsHere(TorvexMultiplayer& hub) {
    const bool isPageHere = hub.isAwaitingForWorldData && hub.hasPageComeEarly;
    if (!isPageHere) return;
    hub.isAwaitingForWorldData = false;
    hub.hasPageComeEarly = false;
}

// The host may have opened a window that only this client's player can close, and its game stands still until he does.
// If none is open there, the message does nothing.
void CloseOwnWindowOnHost() {
    InteractableItemUIActionMessage::Send(kCloseAction, "");
}

// This device hasn't come to where its host is, so a window that the host has opened there for its player never opened
// here.
void GiveUpFollowing() {
    const std::shared_ptr<Level> room = CurrentRoom();
    LogError("This device couldn't follow its host in ", room ? room->description.name : "the menu");
    if (TorvexMultiplayer::IsClient()) CloseOwnWindowOnHost();
}

void WarnOfStranger(int sender) {
    const std::string text = Join("Packets of member ", sender, " are dropped: it doesn't play here");
    if (FirstTime(text)) LogWarning(text);
}
}

Ref<TorvexMultiplayer> TorvexMultiplayer::Get() {
    if (!instance) instance = FindFirst<TorvexMultiplayer>(Inactive::Include);
    return instance;
}

MultiplayerLobby* TorvexMultiplayer::Lobby() {
    OnlineRequestsModule* requests = OnlineRequestsModule::Get();
    return requests ? &requests->multiplayerLobby : nullptr;
}
bool TorvexMultiplayer::IsHost() {
    const MultiplayerLobby* lobby = Lobby();
    return !lobby || lobby->isHost;
}

bool TorvexMultiplayer::HasJoined() {
    const Ref<SessionData> session = SessionData::FindInstance();
    return IsClient() && session && !session->players.at(0)->isLocalPlayer;
}

int TorvexMultiplayer::GetLocalPlayerIndex() {
    return SessionData::FindInstance()->players.at(0)->isLocalPlayer ? 0 : 1;
}
Ref<PlatformerCharacter2D> TorvexMultiplayer::GetLocalPlayer() {
    return SessionData::FindInstance()->players.at(size_t(GetLocalPlayerIndex()));
}
Ref<PlatformerCharacter2D> TorvexMultiplayer::GetRemotePlayer() {
    return SessionData::FindInstance()->players.at(size_t(GetRemotePlayerIndex()));
}

Ref<SyncedObject> TorvexMultiplayer::GetSyncedObjectFromID(int syncedObjectID) {
    const std::shared_ptr<Level> room = CurrentRoom();
    if (!room) return {};
    const auto found = room->syncedObjectsByID.find(syncedObjectID);
    return found == room->syncedObjectsByID.end() ? nullptr : found->second;
}
// Gives the object the id by which both devices know it, and lists it in the current room, where messages find it.
void TorvexMultiplayer::UpdateSyncedObject(SyncedObject& syncedObject, int newObjectID) {
    syncedObject.objectID = newObjectID;
    if (const std::shared_ptr<Level> room = CurrentRoom()) room->syncedObjectsByID[newObjectID] = syncedObject;
}

void TorvexMultiplayer::UpdatePersistentObject(PersistentObject& persistentObject) {
    if (const std::shared_ptr<Level> room = CurrentRoom())
        room->persistentObjects[persistentObject.SceneUniqueObjectID] = persistentObject;
}
Ref<PersistentObject> TorvexMultiplayer::GetPersistentObjectFromID(int persistentObjectID) {
    const std::shared_ptr<Level> room = CurrentRoom();
    if (!room) return {};
    const auto found = room->persistentObjects.find(persistentObjectID);
    return found == room->persistentObjects.end() ? nullptr : found->second;
}

bool TorvexMultiplayer::IsPlayerNameInvalid(const PlatformerCharacter2D& player) {
    const std::string& name = player.playerInfo.userName;
    return name.empty() || name == "[unknown]" || name == "[Unknown]";
}

void TorvexMultiplayer::Created() {
    KeepAcrossScenes(Object());
    instance = this;
    messagesByCode = MessageKind::MakeAll();
}
void TorvexMultiplayer::Destroyed() {
    if (instance == this) instance = nullptr;
}

// Called in each frame. First tells the other device all that is new here, and then does what that one has told.
void TorvexMultiplayer::Update() {
    if (OnlineRequestsModule* requests = OnlineRequestsModule::Get()) requests->RunMainThreadRequest();
    KeepOnSamePage();
    SendNews();
    ReadPackets();
    DressFriend(); // in the newest look of which a packet has told
    WatchLine();
    NoteIfFriendPlays();
    ObeyHost();
}

// Sends all that has happened here since the last frame.
void TorvexMultiplayer::SendNews() {
    SendWhatMustArrive();
    const bool isInSession = multiplayerMode != MultiplayerMode::Local;
    if (isInSession && Lobby()) Lobby()->UpdateLobbyMembers(); // a friend may have left
    SendWhatMayGetLost();
}

// The host's packets only note that this client has to leave, or to begin a new run. It does so once they are read.
void TorvexMultiplayer::ObeyHost() {
    HandleKickRequests();
    HandleRestartRequest();
}

// Measures for how long the other device has been silent, and how long messages to it take.
void TorvexMultiplayer::WatchLine() {
    CountSilence();
    processPingMessages();
}

// Only while a friend plays from another device do most parts of the game send messages. They ask
// `isOnlineMultiplayer`.
void TorvexMultiplayer::NoteIfFriendPlays() {
    const Ref<SessionData> session = SessionData::FindInstance();
    isOnlineMultiplayer = session && session->IsRemotePlayerConnected();
}

// The host sends its run to a client that joins, and each new page to one that plays along. Then both play on.
void TorvexMultiplayer::KeepOnSamePage() {
    if (IsClient()) return EndWaitIfPageIsHere(*this);
    SendClientWorldDataIfNeeded();
    CheckIfClientIsDoneLoading();
}

// The rest of the game has written some of it since the last frame.
void TorvexMultiplayer::SendWhatMustArrive() {
    ShareObjectIDs();
    SendOneTimePresses();
    SendMessages(kImportant);
}

// The positions: what is lost of them is made up for by the next frame.
void TorvexMultiplayer::SendWhatMayGetLost() {
    processFrequencyTimer(); // how often the enemies' are sent
    sendPositions();
    SendMessages(kMayGetLost);
}

// Puts the friend's newest look on his hero. That takes long, so it waits until all messages of the frame are read.
void TorvexMultiplayer::DressFriend() {
    if (!dressFriend) return;
    const std::function<void()> dress = std::move(dressFriend);
    dressFriend = nullptr;
    dress();
}

// The host is ahead, and its next messages are about things that this device has yet to come to. So none is read until
// isThere() says yes, and catchUp() is called then. If that takes too long, this device reads on without either.
void TorvexMultiplayer::ReadOnWhen(std::function<bool()> isThere, std::function<void()> catchUp) {
    waitToReadOn_ = {std::move(isThere), std::move(catchUp), Time::Now() + kLongestWay};
}
void TorvexMultiplayer::ReadOnInNextRoom() {
    ReadOnWhen([left = std::weak_ptr(CurrentRoom())] { return CurrentRoom() != left.lock(); });
}

// A client hears only its host, and a host only the member who plays with it, or anyone while nobody does.
bool TorvexMultiplayer::IsHeard(int sender) const {
    if (IsClient()) return sender == Lobby()->service.HostNumber();
    const Ref<SessionData> session = SessionData::FindInstance();
    const int friendNumber = session ? GetRemotePlayer()->playerInfo.playerId : 0;
    return friendNumber == 0 || friendNumber == sender;
}

// ReadOnWhen has put off all messages until something is there that they are about, such as the host's next room. Once
// it is there, or after too long a wait, this device reads on.
void TorvexMultiplayer::EndWaitIfOver() {
    if (!IsWaitingToReadOn()) return;
    const bool isTooLate = Time::Now() > waitToReadOn_->endsAt;
    const bool isOver = isTooLate || waitToReadOn_->isThere();
    if (!isOver) return;
    const std::function<void()> catchUp = std::move(waitToReadOn_->catchUp); // does what had to wait until now
    waitToReadOn_.reset(); // first, because catching up may begin a new wait
    if (isTooLate)
        GiveUpFollowing();
    else
        catchUp();
}

// Called in each frame. Does what the other device has told, unless this one still has to come to where that one is.
void TorvexMultiplayer::ReadPackets() {
    MultiplayerLobby* lobby = Lobby();
    const bool isOnline = lobby && lobby->IsPlaying();
    if (!isOnline) return;
    const std::shared_ptr<Level> roomBefore = CurrentRoom(); // the steps below may lead out of it
    EndWaitIfOver();
    if (IsWaitingToReadOn()) return;
    ReadEarlyMessages(); // first, because they are older than the new packets
    ReadNewPackets(*lobby, roomBefore);
}

// Reads what has arrived, until a message leads out of the room in which the frame began. The things of a room start in
// the frame in which it is entered, so messages about them wait for the next one.
void TorvexMultiplayer::ReadNewPackets(MultiplayerLobby& lobby, const std::shared_ptr<Level>& roomBefore) {
    const std::vector<RoomMember> members = lobby.service.Members();
    while (!lobby.messages.empty() && !IsRestForLater(roomBefore)) {
        const MultiplayerLobby::Message packet = std::move(lobby.messages.front());
        lobby.messages.pop_front();
        const bool isSenderHere = std::ranges::count(members, packet.sender, &RoomMember::number) > 0;
        if (isSenderHere) ReadPacket(packet.messageData, packet.sender);
    }
}

void TorvexMultiplayer::ReadPacket(std::string_view packet, int sender) {
    if (!IsHeard(sender)) return WarnOfStranger(sender);
    processPacket(packet, sender);
    EndSilenceOf(sender);
}

// Called in each frame. While the line is slow, the positions of enemies are sent more rarely every few seconds, until
// the next client comes. Against its name, `updateFrequency` says how rarely that is.
void TorvexMultiplayer::processFrequencyTimer() {
    updateFrequencyTimer -= Time::UnscaledDelta();
    const bool isLineSlow = highestPing > kSlowPing;
    const bool isNextStepDue = updateFrequencyTimer <= 0;
    if (!isLineSlow || !isNextStepDue) return;
    updateFrequencyTimer = kBetweenSteps;
    updateFrequency = std::min(updateFrequency + 1, kRarest);
}

// Asks the other device for an answer once in a while. The time until it comes tells how slow the line is, and is taken
// when the answer is read (PingMessage).
void TorvexMultiplayer::processPingMessages() {
    if (!isOnlineMultiplayer || Time::Frame() % kPingEvery != 0) return;
    std::erase_if(pingMessages, [](const auto& ping) { return Time::Now() - ping.second > kLostPing; });
    const int pingID = Time::Frame();
    pingMessages[pingID] = Time::Now();
    PingMessage::Send(pingID, PingMessage::kQuestion, Lobby()->service.LocalNumber());
}
COMPONENT(TorvexMultiplayer, Order{order::kManager})
