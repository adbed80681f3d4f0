/*
 * Looks up the shared registry on first use and keeps it in worldInstance, searching again
 * whenever that reference is empty.
 */
#include "common/world_prefab_reference.h"

#include "engine/scenes/scene.h"

Ref<WorldPrefabReference> WorldPrefabReference::GetInstance() {
    if (!worldInstance) worldInstance = FindFirst<WorldPrefabReference>();
    return worldInstance;
}
COMPONENT(WorldPrefabReference)
