#include "combat/damageable_object_enemy.h"

#include "engine/physics/collider.h"
#include "world/world.h"

void DamageableObjectEnemy::Start() {
    DamageableObjectBase::Start();
    if (!thisCollider) thisCollider = GetComponent<Collider>();
    const Ref<World> world = World::FindInstance();
    if (world && world->currentLevel) world->currentLevel->enemiesStartedOnlevelList.push_back(*this);
}
COMPONENT(DamageableObjectEnemy, Order{order::kDamageModel})
