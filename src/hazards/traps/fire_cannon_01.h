#pragma once
#include "common/direction.h"
#include "common/types/damage_info.h"
#include "core/synced_object.h"
#include "world/props/removable_trap.h"

class Animator;
class Body;
class ParticleSystem;
class SoundEventEmitter;
class SoundTrigger;

// Shoots along one line in a steady rhythm. A room opens with shots already under way on that line.
class FireCannon_01 : public SyncedObject, public RemovableTrap {
public:
    float pauseTime = 2;                                 // seconds between two shots
    float minimumPauseTime = 0.5f, maximumPauseTime = 2; // the same in the hardest and the easiest room variant
    float delayTime = 0;                                 // seconds before the room opened that the last shot left
    float ammoSpawnDelay = 0.5f;                         // seconds from the start of the animation to the shot
    Ref<Body> ammo;                                      // a template
    float ammoSpeed = 10;                                // units a second
    Ref<ParticleSystem> fxShoot;                         // a template
    Direction direction = Direction::Down;
    bool isGravityBased = false; // its shots fall
    DamageInfo damageInfo;
    bool noAmmoOnLevelStart = false;
    Ref<SoundEventEmitter> shootEvent;
    Ref<SoundTrigger> shootTriggerOverride;
    FIELDS(pauseTime, minimumPauseTime, maximumPauseTime, delayTime, ammoSpawnDelay, ammo, ammoSpeed, fxShoot,
           direction, isGravityBased, damageInfo, noAmmoOnLevelStart, shootEvent, shootTriggerOverride)
    NEEDS("children: Graphics FirePoint", "Graphics parameters: Attack")

    float currentTime = 0, ammoSpawnTimeLeft = 0; // seconds until the next animation, and until its shot
    float delayPercentage = 0;                    // delayTime as a share of pauseTime
    bool wasFirstUpdate = false, hasBoss = false;
    Ref<SceneObject> firePoint;
    Ref<Animator> anim;
    int ammoListIdx = 0, fxshootPoolListIdx = 0;

    void CalculateDelayAndCurrentTime();              // call it after changing pauseTime
    void GetCopiedValues(const FireCannon_01& other); // goes on in that one's rhythm
    virtual void Shoot();
    virtual void SpawnAmmo(Vec3 position, Vec2 initialVelocity);

    void Created() override;
    void Start() override;
    void FixedUpdate() override;

private:
    struct Flight {
        float distance, speed; // units, and units a second
    };

    bool CanShoot() const;
    void PreparePools();
    void TuneRhythm();
    float PauseInVariant(float difficulty) const;
    void FillLine();
    Flight FlightAfter(float seconds) const;
    void BeginNextShot();
    void GoOnWithShot();
    void ReleaseShot();

    bool hasCopiedRhythm_ = false;
};
