#include "bosses/lightning.h"

#include "common/object_pool.h"
#include "common/parts/lifetimes.h"

// `poolIdx` remembers in which list of the pool the bolts are.
Ref<SceneObject> PlaceBolt(const Ref<SceneObject>& bolt, int& poolIdx, Vec2 place) {
    const Ref<SceneObject> instance = ObjectPool::Get()->GetFromPoolRepositioned(bolt, place, Rotation(0), poolIdx);
    instance->GetComponent<DestroyOnAnimationEnd>()->disableInstead = true; // so that the pool can use it again
    return instance;
}
