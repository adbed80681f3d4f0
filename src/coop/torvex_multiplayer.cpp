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

void ForEachHero(const auto& act) {
    if (Ref<SessionData> session = SessionData::FindInstance())
        for (const Ref<PlatformerCharacter2D>& hero : session->players) act(*hero);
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
    const Ref<World> world = World::FindInstance();
    if (!world || !world->currentLevel) return {};
    const auto& known = world->currentLevel->syncedObjectsByID;
    const auto found = known.find(syncedObjectID);
    return found == known.end() ? nullptr : found->second;
}
void TorvexMultiplayer::UpdateSyncedObject(SyncedObject& syncedObject, int newObjectID) {
    syncedObject.objectID = newObjectID;
    if (Ref<World> world = World::FindInstance(); world && world->currentLevel)
        world->currentLevel->syncedObjectsByID[newObjectID] = syncedObject;
}

void TorvexMultiplayer::UpdatePersistentObject(PersistentObject& persistentObject) {
    if (Ref<World> world = World::FindInstance(); world && world->currentLevel)
        world->currentLevel->persistentObjects[persistentObject.SceneUniqueObjectID] = persistentObject;
}
Ref<PersistentObject> TorvexMultiplayer::GetPersistentObjectFromID(int persistentObjectID) {
    const Ref<World> world = World::FindInstance();
    if (!world || !world->currentLevel) return {};
    const auto& known = world->currentLevel->persistentObjects;
    const auto found = known.find(persistentObjectID);
    return found == known.end() ? nullptr : found->second;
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

// The order decides what may get lost on the way: what is written between the two flushes.
void TorvexMultiplayer::Update() {
    if (OnlineRequestsModule* requests = OnlineRequestsModule::Get()) requests->RunMainThreadRequest();
    if (IsHost()) {
        SendClientWorldDataIfNeeded();
        CheckIfClientIsDoneLoading();
    } else if (isAwaitingForWorldData && std::exchange(hasNextWorldData, false)) {
        isAwaitingForWorldData = false;
    }
    ShareObjectIDs();
    SendOneTimePresses();
    SendMessages(true);
    processFrequencyTimer();
    if (multiplayerMode != MultiplayerMode::Local && Lobby()) Lobby()->UpdateLobbyMembers();
    sendPositions();
    SendMessages(false);
    ReadPackets();
    if (const auto dress = std::exchange(dressFriend, nullptr)) dress();
    processPingMessages();
    Ref<SessionData> session = SessionData::FindInstance();
    isOnlineMultiplayer = session && session->IsRemotePlayerConnected();
    HandleKickRequests();
    HandleRestartRequest();
}

void TorvexMultiplayer::ReadOnWhen(std::function<bool()> isThere) {
    readsOnWhen_ = std::move(isThere);
    readsOnAfter_ = Time::Now() + kLongestWay;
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

// The things of a room start in the frame in which it is entered, so messages about them wait for the next one.
void TorvexMultiplayer::ReadPackets() {
    MultiplayerLobby* lobby = Lobby();
    if (!lobby || !lobby->IsPlaying()) return;
    const std::shared_ptr<Level> room = CurrentRoom();
    const bool isLost = readsOnWhen_ && Time::Now() > readsOnAfter_;
    if (isLost) {
        LogError("This device couldn't follow its host in ", room ? room->description.name : "the menu");
        // The host may wait behind a window that never opened here.
        if (IsClient()) InteractableItemUIActionMessage::Send(kCloseAction, "");
    }
    if (const auto isThere = std::exchange(readsOnWhen_, nullptr); isThere && !isLost && !isThere())
        readsOnWhen_ = isThere;
    if (readsOnWhen_) return;
    ReadEarlyMessages();
    const std::vector<RoomMember> members = lobby->service.Members();
    while (!lobby->messages.empty() && room == CurrentRoom() && !readsOnWhen_) {
        const MultiplayerLobby::Message packet = std::move(lobby->messages.front());
        lobby->messages.pop_front();
        if (std::ranges::find(members, packet.sender, &RoomMember::number) == members.end()) continue; // has left
        if (!IsHeard(packet.sender)) {
            const std::string text = Join("Packets of member ", packet.sender, " are dropped: it doesn't play here");
            if (FirstTime(text)) LogWarning(text);
            continue;
        }
        processPacket(packet.messageData, packet.sender);
        ForEachHero([&](PlatformerCharacter2D& hero) {
            if (hero.playerInfo.playerId == packet.sender) hero.lastTimeReceivedMessage = 0;
        });
    }
}

// A slow line gets fewer positions of enemies.
void TorvexMultiplayer::processFrequencyTimer() {
    updateFrequencyTimer -= Time::UnscaledDelta();
    if (updateFrequencyTimer > 0 || highestPing <= kSlowPing) return;
    updateFrequencyTimer = 5;
    updateFrequency = std::min(updateFrequency + 1, 10);
}

void TorvexMultiplayer::processPingMessages() {
    ForEachHero([](PlatformerCharacter2D& hero) { hero.lastTimeReceivedMessage += Time::UnscaledDelta(); });
    if (!isOnlineMultiplayer || Time::Frame() % 60 != 0) return;
    std::erase_if(pingMessages, [](const auto& ping) { return Time::Now() - ping.second > kLostPing; });
    pingMessages[Time::Frame()] = Time::Now();
    PingMessage::Send(Time::Frame(), true, Lobby()->service.LocalNumber());
}
COMPONENT(TorvexMultiplayer, Order{order::kManager})
