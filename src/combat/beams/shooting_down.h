#pragma once
#include "combat/projectiles/ammo.h"
#include "common/object_pool.h"
#include "engine/physics/collider.h"
#include "engine/render/particle_system.h"

// Ends a projectile that a ray or a beam has met, if it is one that can be shot down. It bursts where it is.
inline void ShootDown(const Collider& met) {
    const Ref<Ammo> shot = met.GetComponent<Ammo>();
    if (!shot || !shot->isDestroyable || shot->isBeingDestroyed) return;
    if (shot->fxAmmoHit) ObjectPool::Get()->GetFromPoolRepositioned(shot->fxAmmoHit->Object(), shot->Position());
    shot->DestroyMe();
}
