#pragma once
#include "common/forwarders.h"
#include "common/types/damage_info.h"
#include "common/types/modifier.h"
#include "engine/objects/component.h"

class Animator;
class Body;
class DamageableObjectBase;
class Explosion;
class ExplodeReactionChain;
class IDetachOnDestroy;
class IOnDestroy;
class ParticleSystem;
class PlatformerCharacter2D;
class PoolableObject;
class RandomRigidbodySpeedModification;
class SinusoidVelocityModifier;
class SoundTrigger;
class SpriteRenderer;

// Beside a projectile: told of what that has touched, also when it has ended there and hears nothing any more.
class IOnAmmoContact {
public:
    virtual ~IOnAmmoContact() = default;
    virtual void OnAmmoContact(const Ref<Collider>& other, Vec2 velocity) = 0; // with which it came
};

// A projectile of any kind: a bullet, a grenade, what an enemy spits. The pool keeps it between two flights, and each
// flight begins as the first one did. Then the weapon writes on it whose it is and what it does.
class Ammo : public Component, public ICollisionReceiver {
public:
    // Where the picture of a hit comes from: each comic book has its own grass and rock.
    CLASS_ENUM(ParticlePolicy, World, Custom, None)
    enum class Surface { Unknown, Grass, Rock, Bare };

    int hitDamage = 10;
    float lifetime = 1;                     // seconds left
    float minLifeTime = 1, maxLifeTime = 1; // what it is drawn from
    Ref<ParticleSystem> fxAmmoHit, fxAmmoHitEnemy, fxAmmoHitGrass,
        fxAmmoHitRock; // templates; the second is a hero's blood
    ParticlePolicy hitGrassPolicy = ParticlePolicy::World, hitRockPolicy = ParticlePolicy::World,
                   debrisHitWallPolicy = ParticlePolicy::World;
    Ref<SceneObject> debrisHitWall; // a template
    int numberOfWallDebris = 2;
    float maxSpeed = 0;       // 0: any
    int maxNumCollisions = 1; // it ends at that one
    bool canCritical = false, igniteTarget = false, dontDealDamageOnHit = false;
    bool isPiercing = false, isRicocheting = false;
    bool isDestroyable = false;      // by a hero's shot
    bool colorableParticles = false; // sparks take the projectile's colour
    Ref<SoundTrigger> soundOnHit, ricochetSound;
    bool onHitSoundVelocityParameter = false; // these are louder the faster it is
    DamageInfo damageInfo;
    bool isSlowingDown = false, isAccelerating = false;
    float slowFactor = 0.1f, minSlowedVelocity = 2, randomMaxSlowedVelocity = -1; // -1: always the one before
    float accelerationFactor = 0.1f, accelerationStartDistance = 1, maxAcceleratedVelocity = 0;
    bool reduceDamageOverDistance = false;
    float damageReductionFactor = 0;
    bool makeTrap = false; // where it hits a wall
    Ref<SceneObject> Trap;
    Ref<SceneObject> createdProjectiles; // what it bursts into at a wall
    bool normalToWall = false;
    int minAmmountOfAdditionalProjectiles = 0, maxAmmountOfAdditionalProjectiles = 0, basicAngle = 60;
    float minSpeedOfAdditionalProjectiles = 0, maxSpeedOfAdditionalProjectiles = 0,
          angleRandomizationOfAdditionalProjectiles = 0;
    bool attachAmmoOnCollision = false;         // it sticks to what it hits; needs an ExplodeReactionChain
    Ref<PoolableObject> bulletDistortionObject; // a template: the streak behind it
    float pushForceModifier = 1;
    bool disableInsteadOfDestroy = false; // at its end, so that it can fly again
    int thisAmmoPoolIdx = -1;
    float initialVelocityMagnitude = 0;
    FIELDS(hitDamage, lifetime, minLifeTime, maxLifeTime, fxAmmoHit, fxAmmoHitEnemy, fxAmmoHitGrass, fxAmmoHitRock,
           hitGrassPolicy, hitRockPolicy, debrisHitWallPolicy, debrisHitWall, numberOfWallDebris, maxSpeed,
           maxNumCollisions, canCritical, igniteTarget, dontDealDamageOnHit, isPiercing, isRicocheting, isDestroyable,
           colorableParticles, soundOnHit, ricochetSound, onHitSoundVelocityParameter, damageInfo, isSlowingDown,
           isAccelerating, slowFactor, minSlowedVelocity, randomMaxSlowedVelocity, accelerationFactor,
           accelerationStartDistance, maxAcceleratedVelocity, reduceDamageOverDistance, damageReductionFactor, makeTrap,
           Trap, createdProjectiles, normalToWall, minAmmountOfAdditionalProjectiles, maxAmmountOfAdditionalProjectiles,
           basicAngle, minSpeedOfAdditionalProjectiles, maxSpeedOfAdditionalProjectiles,
           angleRandomizationOfAdditionalProjectiles, attachAmmoOnCollision, bulletDistortionObject, pushForceModifier,
           disableInsteadOfDestroy, thisAmmoPoolIdx, initialVelocityMagnitude)

    // Of this flight.
    Ref<PlatformerCharacter2D> sourcePlayer; // whose shot it is; none for an enemy's
    int afterEffectCriticalChance = 0;       // percent on top of the hero's
    bool isCritical = false, isBeingDestroyed = false;
    std::vector<Ref<DamageableObjectBase>> hitEnemies;
    int killedEnemies = 0, numCollisions = 0;
    Vec3 startPosition;
    float flyingDistance = 0;
    float collisionCooldown = 0;  // seconds in which walls don't count
    bool isLockedOnLevel = false; // it waits in a room that the heroes left, and flies on when they are back
    bool pausedVelocity = false;  // it hangs in the air for a while
    float pausedVelocityTime = 0;
    Vec2 storedVelocity;                // at the end of the last frame
    Ref<SceneObject> eliteAmmoParticle; // what an elite's gun has hung on it; hidden until one shows it again
    static inline float globalOnHitAmmoSoundLimitTimer = 0; // seconds: a hit is heard only below 0

    void RollCritical();          // for whoever wrote on it what changes the chance
    void SetPiercing(bool state); // or by its hero's items
    void DestroyMe();             // its end, once
    Routine EnableColliderAfter(float seconds);
    bool IsHeros() const; // a shot, a grenade or a helper's shot
    // Ends what a shot, a ray or a beam has met, if that is a projectile that can be shot down. It bursts where it is.
    static void ShootDown(const Collider& met);
    // Splinters of a wall, thrown back from where something struck it.
    static void CreateDebris(const Ref<SceneObject>& debris, int count, const SceneObject& source, Vec2 velocity);
    // The same from any place: all fly with `velocity`, and each a way of its own, `scatter` times as fast as usual.
    static void ThrowDebris(const Ref<SceneObject>& debris, int count, Vec2 place, Vec2 velocity, float scatter = 1);
    static Ref<SceneObject> WallDebrisOfWorld(); // in this room's look; may be none
    // What a marker says that the wall is made of. Unmarked ground is grass where it faces up, and rock elsewhere.
    static Surface SurfaceOf(const Collider& wall, Vec2 normal = {});

    void Created() override;
    void Enabled() override;
    void Start() override;
    void FixedUpdate() override;
    void Update() override;
    void TriggerEntered(const Ref<Collider>& other) override;
    void Collided(const Collision& collision) override;
    void CollisionEntered(const Collision& collision) override { Collided(collision); }

private:
    struct Authored { // what a flight may change
        int hitDamage, maxNumCollisions;
        bool isPiercing, isRicocheting, isDestroyable, canCritical;
        float gravityScale, pushForceModifier;
        Vec3 scale;
        Color color;
        DamageInfo damageInfo;
    };

    float Item(Modifier modifier) const; // of the hero whose shot it is
    bool IsOnHeroesLayer() const;
    bool IsGrenade() const { return damageInfo.weaponType == WeaponType::Grenade; }
    bool HasPiercingItem() const;
    Vec2 Velocity() const;

    // Its flight.
    void RestoreAuthored();
    void RestoreParts();
    void TakeOff();
    void LaunchStreak();
    void ChangeSpeed();
    bool HangsInTheAir();
    void SettleHealth() const;
    void PlayImpact(const Ref<SoundTrigger>& sound) const;
    void ShowEffect(const Ref<ParticleSystem>& effect, bool mayTakeColor = true) const;
    void ShowSpark() const { ShowEffect(fxAmmoHit); }

    // Whom it meets, in ammo_hits.cpp.
    void FeelAhead();
    void Meet(const Ref<Collider>& other);
    void HitEnemy(const Ref<Collider>& other);
    bool IsCriticalHit(const DamageableObjectBase* target);
    void Wound(DamageableObjectBase& target, const Collider& part, bool isDouble);
    int FadeWithDistance();
    void ApplyElements(DamageableObjectBase& target) const;
    void CountKill(const Collider& other);
    bool Pierces(const DamageableObjectBase* target);
    void GoThrough();
    void GetBloody(const DamageableObjectBase& target) const;
    void StickTo(const Ref<DamageableObjectBase>& target);
    void HitHero(const Ref<Collider>& other);

    // Walls, in ammo_walls.cpp.
    void HitWall(const Collider& wall);
    void Burst(Vec2 normal, Vec2 way) const;
    void ShowSurface(Surface surface) const;
    void LeaveTrap() const;
    void Ricochet(Vec2 normal);
    void Stop();

    // Its parts, any of which may be missing.
    Ref<Body> body_;
    Ref<SpriteRenderer> picture_;
    Ref<Animator> animator_;
    Ref<SceneObject> sawBloodAdd_;
    Ref<Explosion> explosion_;
    Ref<ExplodeReactionChain> chain_;
    Ref<SinusoidVelocityModifier> wave_;
    Ref<RandomRigidbodySpeedModification> whim_;
    std::vector<Ref<Collider>> colliders_;
    std::vector<Ref<IOnAmmoContact>> addOns_;
    std::vector<Ref<IDetachOnDestroy>> trails_;
    std::vector<Ref<IOnDestroy>> listeners_;
    bool isSolid_ = false, hasTrigger_ = false; // a grenade bounces, and may feel for enemies as well

    Authored authored_{};
    bool hasTakenOff_ = false, velocityPauseActive = false;
    Vec2 pausedVelocityValue;
    float minimumSlowedVelocity = 2, acceleratedSpeedMagnitude = 0;
    Surface surface_ = Surface::Unknown; // what lies on the wall ahead
};
