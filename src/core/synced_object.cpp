#include "core/synced_object.h"

#include "common/object_pool.h"
#include "coop/torvex_multiplayer.h"

void SyncedObject::AssignNextObjectID() {
    if (objectID == -1 && TorvexMultiplayer::Get() && TorvexMultiplayer::IsHost()) objectID = objectIDCounter++;
}

int SyncedObject::TemplateNumber() const {
    const Ref<PrefabInfo> origin = GetComponentInParent<PrefabInfo>(kInactiveToo); // a turret has it above
    return origin ? origin->projectUniquePrefabID : -1;
}

void SyncedObject::Start() {
    if (objectID != -1) TorvexMultiplayer::UpdateSyncedObject(*this, objectID);
}
COMPONENT(SyncedObject)
