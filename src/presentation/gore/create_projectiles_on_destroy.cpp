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

// Shots fly off in all directions, from the object's middle or scattered around it. If it is frozen, none do.
void CreateProjectilesOnDestroy::OnDestroyCustom() {
    const Ref<DamageableObjectBase> model = GetComponent<DamageableObjectBase>();
    const bool isFrozen = model && model->isFrozen;
    if (!createdProjectile || isFrozen) return;

    const Vec2 middle = createPoint ? createPoint->Position() : Position();
    const std::vector<Ref<Body>> shots = GameplayTools::CreateProjectiles(
        createdProjectile, middle, numCreatedProjectiles, /*rangeStart=*/0, /*rangeEnd=*/360, /*minSpeed=*/ammoSpeed,
        /*maxSpeed=*/ammoSpeed, /*angleRandomization=*/0, createdProjectileIdx);
    for (const Ref<Body>& shot : shots) {
        if (!createBulletsInSinglePoint) shot->SetPosition(shot->Position() + Vec3(RandomInCircle(kScatter)));
        if (model) HandOnHit(*model, *shot);
    }
}

// The hit that has destroyed the object gives each shot its damage, and some of its speed.
void CreateProjectilesOnDestroy::HandOnHit(const DamageableObjectBase& destroyed, Body& shot) const {
    if (inheritBulletForce) shot.velocity += destroyed.destructionVelocity * damageVelocityFactor;
    shot.GetComponent<Ammo>()->damageInfo = destroyed.damageInfo;
}
COMPONENT(CreateProjectilesOnDestroy)
