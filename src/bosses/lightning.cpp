#include "bosses/lightning.h"

#include "common/object_pool.h"
#include "common/parts/lifetimes.h"

// `poolIdx` remembers for the caller in which list of the pool the bolts are.
Ref<SceneObject> PlaceBolt(const Ref<SceneObject>& boltTemplate, int& poolIdx, Vec2 place) {
    const Ref<SceneObject> bolt = ObjectPool::Get()->GetFromPoolRepositioned(boltTemplate, place, Rotation(0), poolIdx);
    bolt->GetComponent<DestroyOnAnimationEnd>()->disableInstead = true; // so that the pool can use it again
    return bolt;
}
