#include "presentation/gore/create_projectiles_on_destroy.h"

#include "combat/damageable_object_base.h"
#include "combat/gameplay_tools.h"
#include "combat/projectiles/ammo.h"
#include "common/object_pool.h"
#include "engine/physics/body.h"
#include "engine/random.h"

namespace {
constexpr float kScatter = 2; // units round the middle
}

void CreateProjectilesOnDestroy::Start() {
    createdProjectileIdx = ObjectPool::Get()->CreatePrefabsPoolIfNeeded(createdProjectile, numCreatedProjectiles);
}

void CreateProjectilesOnDestroy::OnDestroyCustom() {
    const Ref<DamageableObjectBase> model = GetComponent<DamageableObjectBase>();
    if (!createdProjectile || (model && model->isFrozen)) return;
    const Vec2 middle = createPoint ? createPoint->Position() : Position();
    for (const Ref<Body>& shot : GameplayTools::CreateProjectiles(createdProjectile, middle, numCreatedProjectiles, 0,
                                                                  360, ammoSpeed, ammoSpeed, 0, createdProjectileIdx)) {
        if (!createBulletsInSinglePoint) shot->SetPosition(shot->Position() + Vec3(RandomInCircle(kScatter)));
        if (!model) continue;
        if (inheritBulletForce) shot->velocity += model->destructionVelocity * damageVelocityFactor;
        shot->GetComponent<Ammo>()->damageInfo = model->damageInfo;
    }
}
COMPONENT(CreateProjectilesOnDestroy)
