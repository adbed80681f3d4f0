#include "bosses/lightning.h"

#include "common/object_pool.h"
#include "common/parts/lifetimes.h"

// Shows a bolt from the pool. `poolIdx` remembers for the caller in which of its lists the bolts are.
Ref<SceneObject> PlaceBolt(const Ref<SceneObject>& boltTemplate, int& poolIdx, Vec2 place) {
    const Ref<SceneObject> bolt = ObjectPool::Get()->GetFromPoolRepositioned(boltTemplate, place, Rotation(0), poolIdx);
    bolt->GetComponent<DestroyOnAnimationEnd>()->disableInstead = true; // at its end it waits there to be used again
    return bolt;
}
