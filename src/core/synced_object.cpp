#include "core/synced_object.h"

#include "common/object_pool.h"
#include "coop/torvex_multiplayer.h"

// Only the host numbers objects, and sends the numbers to the client.
void SyncedObject::AssignNextObjectID() {
    const bool isNumberedHere = TorvexMultiplayer::Get() && TorvexMultiplayer::IsHost();
    if (objectID != -1 || !isNumberedHere) return;
    objectID = objectIDCounter;
    ++objectIDCounter;
}

// Returns the number of the template that the object was made from; bosses have -1.
int SyncedObject::TemplateNumber() const {
    const Ref<PrefabInfo> origin = GetComponentInParent<PrefabInfo>(kInactiveToo); // a turret has it above
    return origin ? origin->projectUniquePrefabID : -1;
}

// The room finds the object by its id from now on. One without an id gets it from the host later.
void SyncedObject::Start() {
    if (objectID != -1) TorvexMultiplayer::UpdateSyncedObject(*this, objectID);
}
COMPONENT(SyncedObject)
