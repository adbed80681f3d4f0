#pragma once
#include "common/types/damage_callbacks.h"
#include "common/types/damage_info.h"
#include "engine/objects/component.h"

class Animator;
class ParticleSystem;
class SoundTrigger;

// Fires bursts without looking for a hero: a full circle, or a fan toward the nearest one. For totems and for the
// crystals of bosses.
class AutoShootingCoroutine : public Component, public IDisableOnFreeze, public IDisableOnStun {
public:
    bool autoStart = false; // otherwise its owner starts each burst
    Ref<Animator> shooterAnimator;
    Ref<SceneObject> shootingPoint;
    Ref<ParticleSystem> shootingParticleSystem; // a template
    float timeToShoot = 2;                      // seconds between two bursts
    bool isAiming = false;
    Ref<SceneObject> ammo; // a template
    int numProjectiles = 0;
    float minSpeed = 16, maxSpeed = 20;
    float angleRandom = 30; // degrees by which a burst may be turned to either side
    float angle = 60;       // the width of the fan
    DamageInfo damageInfo;  // only its source counts
    float startDelay = 0;   // seconds
    Ref<SoundTrigger> soundTriggerOnShoot;
    FIELDS(autoStart, shooterAnimator, shootingPoint, shootingParticleSystem, timeToShoot, isAiming, ammo,
           numProjectiles, minSpeed, maxSpeed, angleRandom, angle, damageInfo, startDelay, soundTriggerOnShoot)

    bool hasBeenStarted = false; // a burst or the wait after it runs; whoever stops the routine clears this

    Routine CircleShooting();
    Routine CircleShooting(Vec3 direction);

    void Start() override;
    void Update() override;

private:
    void BeginBurst();
    Routine Burst(float startAngle, float fanWidth); // degrees, counter-clockwise from the right
    void FireFan(float startAngle, float fanWidth);

    int ammoListIdx = -1;
};
