#include "hazards/spawn_collectibles_on_destroy.h"

#include "common/object_pool.h"
#include "engine/random.h"
#include "hazards/collectible.h"

Ref<Collectible> SpawnCollectiblesOnDestroy::InstantiateCollectible(const Ref<SceneObject>& prefab) {
    Vec3 place = colleciblesTransform ? colleciblesTransform->Position() : Position();
    if (!colleciblesTransform) {
        place.x += Random(-0.2f, 0.2f);
        place.y += Random(0.f, 0.4f);
    }
    return ObjectPool::Get()->GetFromPoolRepositioned(prefab, place)->GetComponent<Collectible>();
}
COMPONENT(SpawnCollectiblesOnDestroy)
