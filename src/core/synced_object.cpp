#include "core/synced_object.h"

#include "coop/torvex_multiplayer.h"

void SyncedObject::AssignNextObjectID() {
    if (objectID == -1 && TorvexMultiplayer::Get() && TorvexMultiplayer::IsHost()) objectID = objectIDCounter++;
}

void SyncedObject::Start() {
    if (objectID != -1) TorvexMultiplayer::UpdateSyncedObject(*this, objectID);
}
COMPONENT(SyncedObject)
