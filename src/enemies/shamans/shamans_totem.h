#pragma once
#include "common/types/damage_callbacks.h"
#include "engine/objects/component.h"

class Animator;
class AutoShootingCoroutine;
class BoxCollider;
class DamageableObjectBase;
class ParticleSystem;
class PlatformerCharacter2D;

// Keeps a shaman's shield up while it stands, and fires bursts with the AutoShootingCoroutine beside it.
class ShamansTotem : public Component, public IDisableOnFreeze, public IDisableOnStun {
public:
    Ref<ParticleSystem> idleParticleSystem;      // plays once the shaman has shown himself
    Ref<ParticleSystem> totemShowParticleSystem; // a template
    Ref<SceneObject> shootingPoint;
    bool isAiming = false;           // fans at the hero in place of full circles
    float shootingDelayTimer = 1.5f; // seconds until the first burst
    Ref<Animator> totemsAnimator;
    FIELDS(idleParticleSystem, totemShowParticleSystem, shootingPoint, isAiming, shootingDelayTimer, totemsAnimator)
    NEEDS("totemsAnimator states: Hidden Show", "totemsAnimator parameters: Show")

    Ref<DamageableObjectBase> damageableObject;

    void Show();
    bool Stands() const;

    void Start() override;
    void Update() override;

private:
    bool IsReadyToShoot() const;
    void FireBurst(const PlatformerCharacter2D& hero);
    void KeepOutOfRock();

    Ref<BoxCollider> boxCollider2D;
    Ref<AutoShootingCoroutine> autoShootingCoroutine;
    bool hasAppeared = false;
};
