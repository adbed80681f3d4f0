/*
 * Passes requests for effects on to the object pool. Prepare fills it ahead of need; Show takes
 * out an instance, puts it in place and gives it back its template's scale.
 */
#include "common/parts/effects.h"

#include "common/object_pool.h"

void Effects::Prepare(const Ref<SceneObject>& effect, int count) {
    if (const Ref<ObjectPool> pool = ObjectPool::Get()) pool->CreatePrefabsPoolIfNeeded(effect, count);
}

Ref<SceneObject> Effects::Show(const Ref<SceneObject>& effect, Vec3 place, Rotation turn) {
    const Ref<ObjectPool> pool = ObjectPool::Get();
    const Ref<SceneObject> shown = pool && effect ? pool->GetFromPoolRepositioned(effect, place, turn) : nullptr;
    if (shown) shown->SetLocalScale(effect->LocalScale()); // its last user may have scaled it, as an explosion does
    return shown;
}
