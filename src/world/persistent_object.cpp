/*
 * Hands a persistent object over to the multiplayer code as it starts.
 */
#include "world/persistent_object.h"

#include "coop/torvex_multiplayer.h"

void PersistentObject::Start() {
    TorvexMultiplayer::UpdatePersistentObject(*this);
}
COMPONENT(PersistentObject)
