#include "common/prefab_reference.h"

#include "engine/scenes/scene.h"

Ref<PrefabReference> PrefabReference::GetInstance() {
    if (!instance) instance = FindFirst<PrefabReference>(Inactive::Include);
    return instance;
}
COMPONENT(PrefabReference)
