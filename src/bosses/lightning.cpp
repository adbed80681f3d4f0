#include "bosses/lightning.h"

#include "common/object_pool.h"
#include "common/parts/lifetimes.h"

Ref<SceneObject> PlaceBolt(const Ref<SceneObject>& bolt, int& poolIdx, Vec2 place,
                           std::vector<Ref<SceneObject>>& placed) {
    const Ref<SceneObject> instance = ObjectPool::Get()->GetFromPoolRepositioned(bolt, place, Rotation(0), poolIdx);
    instance->GetComponent<DestroyOnAnimationEnd>()->disableInstead = true;
    if (!std::ranges::count(placed, instance)) placed.push_back(instance);
    return instance;
}
