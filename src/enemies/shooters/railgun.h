#pragma once
#include "common/types/damage_callbacks.h"
#include "engine/objects/component.h"

class Animator;
class Collider;
class DealDamageOnContact;
class ParticleSystem;
class PlatformerCharacter2D;
class SoundEventEmitter;

// A beam that goes through walls. One shot is one pass of the beam's animator through Warning, Fire and Hidden; it
// hurts from the end of the warning on. The owner aims the beam, calls InitShoot and watches `isShooting`.
class Railgun : public Component, public IOnKill {
public:
    Ref<SceneObject> railGun; // the beam, off between shots; its animator and collider are on or below it
    Ref<SceneObject> railGunParticlesPrefab;    // an inactive effect at the muzzle, of which each shot gets a copy
    Ref<Animator> parentAnimator;               // the owner's
    Ref<SceneObject> railGunPivotTransform;     // behind the beam: it goes from here through `railGun`
    Ref<ParticleSystem> laserHitParticleSystem; // a template, shown on walls and heroes
    Ref<SoundEventEmitter> startEventEmitter, loopEventEmitter, stopEventEmitter; // each may be empty
    FIELDS(railGun, railGunParticlesPrefab, parentAnimator, railGunPivotTransform, laserHitParticleSystem,
           startEventEmitter, loopEventEmitter, stopEventEmitter)
    NEEDS("railGun states: Warning Fire Hidden", "parentAnimator parameters: Shoot?",
          "parentAnimator states: Shooting?")

    bool isShooting = false;

    void InitShoot();
    std::vector<Vec2> GetWallCollisionPoints() const; // where the beam enters walls, then where it leaves them

    void Start() override;
    void Update() override;
    void OnKill() override; // its owner's death ends the shot

private:
    Vec2 Direction() const;
    float DistanceToBeam(const PlatformerCharacter2D& hero) const;
    void Discharge();
    void BecomeDangerous();
    void Flash();
    void SwitchBeamOn();
    void ReactToHit();
    void EndShot();

    Ref<DealDamageOnContact> dealDamageOnContact;
    Ref<Animator> beamAnimator;
    Ref<Collider> beamCollider;
    Ref<SceneObject> shootParticles;
    bool hasFlashed = false, hasMarkedWalls = false; // in this shot
};
