#include "hazards/spawn_consumables_on_destroy.h"

#include "common/object_pool.h"

void SpawnConsumablesOnDestroy::CreateObjectPools() {
    Ref<ObjectPool> pool = ObjectPool::Get();
    for (const Ref<SceneObject>& prefab : consumablesPrefabs) pool->CreatePrefabsPoolIfNeeded(prefab, 1, false, false);
    pool->CreatePrefabsPoolIfNeeded(grenadesConsumable, 1, false, false);
}
COMPONENT(SpawnConsumablesOnDestroy)
