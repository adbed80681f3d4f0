#pragma once
#include "common/types/damage_callbacks.h"
#include "engine/objects/component.h"

class Body;
class DamageableObjectBase;

// Bursts into a ring of projectiles when it is destroyed, unless it is frozen.
class CreateProjectilesOnDestroy : public Component, public IOnDestroy {
public:
    int numCreatedProjectiles = 8;
    Ref<SceneObject> createdProjectile; // a template
    float ammoSpeed = 0;
    Ref<SceneObject> createPoint;
    bool createBulletsInSinglePoint = false;
    bool inheritBulletForce = true; // adds `damageVelocityFactor` times the killing hit's velocity
    float damageVelocityFactor = 0;
    int createdProjectileIdx = -1;
    FIELDS(numCreatedProjectiles, createdProjectile, ammoSpeed, createPoint, createBulletsInSinglePoint,
           inheritBulletForce, damageVelocityFactor)

    void OnDestroyCustom() override;

    void Start() override;

private:
    void HandOnHit(const DamageableObjectBase& destroyed, Body& shot) const;
};
