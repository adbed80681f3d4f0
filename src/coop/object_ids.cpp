// How a client learns the ids that the host has given to its objects.
#include "combat/damageable_object_base.h"
#include "common/current.h"
#include "coop/messages/enemy_messages.h"
#include "coop/torvex_multiplayer.h"
#include "engine/log.h"
#include "world/level_entrance.h"
#include "world/world.h"

namespace {
constexpr size_t kMostUnboundIDs = 1000; // far more than a room has objects

// The host is in the next room already while this device turns the page or waits for that room to load.
bool IsOnTheWay() {
    const std::shared_ptr<Level> room = CurrentRoom();
    if (!room || !room->wasSetup || World::FindInstance()->goingToNextWorld) return true;
    return std::ranges::any_of(FindAllIn<LevelEntrance>(Scenes::Active()),
                               [](const Ref<LevelEntrance>& entrance) { return bool(entrance->loadedLevel); });
}

bool KnowsID(const Level& room, int objectID) {
    return room.syncedObjectsByID.contains(objectID) ||
           std::ranges::count(room.objectIDsPendingAssignment, objectID, &Level::ObjectIDPendingAssignment::objectID);
}
}

void AssignObjectIDMessage::Send(const SyncedObject& syncedObject) {
    SendValues(syncedObject.objectID, Vec2(syncedObject.Position()), syncedObject.TemplateNumber());
}

void AssignObjectIDMessage::Process() {
    if (objectID < SyncedObject::kFirstHostID)
        return LogWarning("AssignObjectIDMessage: dropped, its id is out of range");
    const std::shared_ptr<Level> room = CurrentRoom();
    TorvexMultiplayer& hub = *TorvexMultiplayer::Get();
    if (hub.receivedIDs.size() + (room ? room->objectIDsPendingAssignment.size() : 0) >= kMostUnboundIDs)
        return LogWarning("AssignObjectIDMessage: dropped, too many ids have no object");
    hub.receivedIDs.push_back({objectID, objectPosition, prefabID});
    hub.HandReceivedIDsToRoom();
}

// All ids come again when the client has loaded a page, and must not bind a second object.
void TorvexMultiplayer::HandReceivedIDsToRoom() {
    if (receivedIDs.empty() || IsOnTheWay()) return;
    Level& room = *CurrentRoom();
    for (const ReceivedID& id : receivedIDs)
        if (!KnowsID(room, id.objectID))
            room.objectIDsPendingAssignment.push_back({id.objectID, id.position, id.prefabID});
    receivedIDs.clear();
    room.TryToAssignPendingObjectIDs();
}

// Whatever the host has numbered in its room is announced: enemies, crates, barrels. That changes only when a number is
// given or the heroes change rooms.
void TorvexMultiplayer::ShareObjectIDs() {
    if (IsClient()) return HandReceivedIDsToRoom();
    receivedIDs.clear();
    if (!isOnlineMultiplayer || clientNeedsInitialWorldData || clientNeedsNextPageWorldData ||
        isAwaitingForClientLoading) { // it has no room yet
        lastShared_ = {};
        return announcedIDs_.clear();
    }
    const std::shared_ptr<Level> room = CurrentRoom();
    if (!room || !room->wasSetup) return;
    const std::pair<const Level*, int> now(room.get(), SyncedObject::NextID());
    if (std::exchange(lastShared_, now) == now) return;
    for (const Ref<SyncedObject>& object : FindAllIn<SyncedObject>(Scenes::Active(), Inactive::Include)) {
        const auto* body = As<DamageableObjectBase>(object.Get());
        if (object->objectID < SyncedObject::kFirstHostID || (body && body->isDead)) continue;
        const auto place = std::ranges::lower_bound(announcedIDs_, object->objectID);
        if (place != announcedIDs_.end() && *place == object->objectID) continue;
        announcedIDs_.insert(place, object->objectID);
        AssignObjectIDMessage::Send(*object);
        if (!object->syncedRandomValues.empty()) RandomValuesMessage::Send(*object);
    }
}

// The client is a moment behind its host, also on the way into a room. Objects of a room that it has left are found
// again when the heroes come back. What follows an early message about the same object waits behind it.
bool TorvexMultiplayer::IsEarly(const MultiplayerMessage& message) const {
    const int objectID = message.Awaits();
    if (IsHost() || !gameStateReceived || objectID < SyncedObject::kFirstHostID) return false;
    const std::shared_ptr<Level> room = CurrentRoom();
    return !room || !room->syncedObjectsByID.contains(objectID) ||
           std::ranges::count(earlyMessages, objectID, &EarlyMessage::objectID);
}

void TorvexMultiplayer::ReadEarlyMessages() {
    const std::shared_ptr<Level> room = earlyMessages.empty() ? nullptr : CurrentRoom();
    if (!room) return;
    const auto found = std::ranges::stable_partition(earlyMessages, [&](const EarlyMessage& message) {
        return !room->syncedObjectsByID.contains(message.objectID);
    });
    const std::vector<EarlyMessage> due(found.begin(), found.end());
    earlyMessages.erase(found.begin(), found.end());
    for (const EarlyMessage& message : due) processPacket(message.bytes, message.sender);
}
