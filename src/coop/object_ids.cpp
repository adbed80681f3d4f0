// How a client learns the ids that the host has given to its objects.
#include "combat/damageable_object_base.h"
#include "common/current.h"
#include "coop/messages/enemy_messages.h"
#include "coop/torvex_multiplayer.h"
#include "engine/log.h"
#include "world/level_entrance.h"
#include "world/world.h"

namespace {
using EarlyMessage = TorvexMultiplayer::EarlyMessage;

constexpr size_t kMostUnboundIDs = 1000; // far more than a room has objects

// The heroes have gone through an opening, which holds the room behind it for as long as that is loading.
bool IsNextRoomLoading() {
    const auto waitsForRoom = [](const Ref<LevelEntrance>& entrance) { return bool(entrance->loadedLevel); };
    return std::ranges::any_of(FindAllIn<LevelEntrance>(Scenes::Active()), waitsForRoom);
}

// The host may be in the next room already, while this device is still on its way there.
bool IsOnTheWay() {
    const std::shared_ptr<Level> room = CurrentRoom();
    const bool isPageReady = room && room->wasSetup && !World::FindInstance()->goingToNextWorld;
    return !isPageReady || IsNextRoomLoading();
}

// The dead are of no use to the client, and the heroes have ids that it knows.
bool HasIDForClient(SyncedObject& object) {
    const auto* body = As<DamageableObjectBase>(&object);
    const bool isDead = body && body->isDead;
    return !isDead && object.objectID >= SyncedObject::kFirstHostID;
}

// Returns whether a client plays in the host's room, and not only waits for the run or loads a page.
bool IsClientInPlay(const TorvexMultiplayer& hub) {
    const bool waitsForPage = hub.clientNeedsInitialWorldData || hub.clientNeedsNextPageWorldData;
    return hub.isOnlineMultiplayer && !waitsForPage && !hub.isAwaitingForClientLoading;
}

void AnnounceID(const SyncedObject& object) {
    AssignObjectIDMessage::Send(object);
    if (!object.syncedRandomValues.empty()) RandomValuesMessage::Send(object); // what it has rolled here
}

// Tells the client the ids of this room's objects that aren't among these yet, and adds them.
void AnnounceNewOnes(std::set<int>& announcedIDs) {
    for (const Ref<SyncedObject>& object : FindAllIn<SyncedObject>(Scenes::Active(), Inactive::Include)) {
        const bool isAnnounced = announcedIDs.contains(object->objectID);
        if (isAnnounced || !HasIDForClient(*object)) continue;
        announcedIDs.insert(object->objectID);
        AnnounceID(*object);
    }
}

// An id first waits for this device to be in the host's room, and then in that room for its object.
size_t CountWaitingIDs() {
    const std::shared_ptr<Level> room = CurrentRoom();
    const size_t waitingInRoom = room ? room->objectIDsPendingAssignment.size() : 0;
    return TorvexMultiplayer::Get()->receivedIDs.size() + waitingInRoom;
}

std::vector<EarlyMessage> TakeMessagesAboutObjectsOf(const Level& room, std::vector<EarlyMessage>& messages) {
    const auto isAboutOther = [&](const EarlyMessage& message) {
        return !room.syncedObjectsByID.contains(message.objectID);
    };
    const auto found = std::ranges::stable_partition(messages, isAboutOther);
    const std::vector<EarlyMessage> taken(found.begin(), found.end());
    messages.erase(found.begin(), found.end());
    return taken;
}

bool IsInCurrentRoom(int objectID) {
    const std::shared_ptr<Level> room = CurrentRoom();
    return room && room->syncedObjectsByID.contains(objectID);
}

bool KnowsID(const Level& room, int objectID) {
    return room.syncedObjectsByID.contains(objectID) ||
           std::ranges::count(room.objectIDsPendingAssignment, objectID, &Level::ObjectIDPendingAssignment::objectID);
}
}

void AssignObjectIDMessage::Send(const SyncedObject& syncedObject) {
    SendValues(syncedObject.objectID, Vec2(syncedObject.Position()), syncedObject.TemplateNumber());
}

// The host has given this id to an object of its room. The client's own one gets it, too, as soon as it is found.
void AssignObjectIDMessage::Process() {
    if (objectID < SyncedObject::kFirstHostID)
        return LogWarning("AssignObjectIDMessage: dropped, its id is out of range");
    if (CountWaitingIDs() >= kMostUnboundIDs)
        return LogWarning("AssignObjectIDMessage: dropped, too many ids have no object");
    TorvexMultiplayer& hub = *TorvexMultiplayer::Get();
    hub.receivedIDs.push_back({objectID, objectPosition, prefabID});
    hub.HandReceivedIDsToRoom();
}

// The ids are of objects in the host's room, so they wait here until this client is there, too. In the room each of
// them waits for its object, which may come later.
void TorvexMultiplayer::HandReceivedIDsToRoom() {
    if (receivedIDs.empty() || IsOnTheWay()) return;
    Level& room = *CurrentRoom();
    for (const ReceivedID& id : receivedIDs)
        if (!KnowsID(room, id.objectID)) // all come again after each page, and must not bind a second object
            room.objectIDsPendingAssignment.push_back({id.objectID, id.position, id.prefabID});
    receivedIDs.clear();
    room.TryToAssignPendingObjectIDs();
}

// Called in every frame. The host announces which ids it has given to its objects, and a client gives them to its own.
void TorvexMultiplayer::ShareObjectIDs() {
    if (IsClient()) return HandReceivedIDsToRoom();
    receivedIDs.clear(); // some may be left from a session in which this device was the client
    if (IsClientInPlay(*this))
        AnnounceNewIDs();
    else
        announced_ = {}; // a client must be told all ids when it has come, and after each new page
}

// Whatever the host has numbered in its room is announced once: enemies, crates, barrels.
void TorvexMultiplayer::AnnounceNewIDs() {
    const std::shared_ptr<Level> room = CurrentRoom();
    if (!room || !room->wasSetup) return;
    const bool isSameRoom = announced_.room == room.get();
    const bool hasObjectGotID = announced_.nextID != SyncedObject::NextID(); // they are given one after the other
    if (isSameRoom && !hasObjectGotID) return;
    announced_.room = room.get();
    announced_.nextID = SyncedObject::NextID();
    AnnounceNewOnes(announced_.ids);
}

// Returns whether the message has to wait, because it is about an object of the host that this client hasn't found yet.
// Once the object is found, older messages about it still come first.
bool TorvexMultiplayer::IsEarly(const MultiplayerMessage& message) const {
    if (IsHost() || !IsListening()) return false; // a client that doesn't listen yet drops all messages
    const int objectID = message.Awaits();
    const bool isAboutHostsObject = objectID >= SyncedObject::kFirstHostID;
    if (!isAboutHostsObject) return false;
    const bool isOlderOneWaiting = std::ranges::count(earlyMessages, objectID, &EarlyMessage::objectID) > 0;
    return isOlderOneWaiting || !IsInCurrentRoom(objectID);
}

// Reads the messages whose objects this client has found by now, in the order in which they came.
void TorvexMultiplayer::ReadEarlyMessages() {
    if (earlyMessages.empty()) return;
    const std::shared_ptr<Level> room = CurrentRoom();
    if (!room) return;
    // All are taken out before the first is read, or IsEarly would hold them back for each other.
    const std::vector<EarlyMessage> due = TakeMessagesAboutObjectsOf(*room, earlyMessages);
    for (const EarlyMessage& message : due) processPacket(message.bytes, message.sender);
}
