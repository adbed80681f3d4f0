#pragma once
#include "common/parts/forwarders.h"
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
struct RayHit;

// For components on a projectile: called for each contact, including the one that ends the projectile.
class IOnAmmoContact {
public:
    virtual ~IOnAmmoContact() = default;
    virtual void OnAmmoContact(const Ref<Collider>& other, Vec2 velocity) = 0; // the velocity before the contact
};

// What has happened to a projectile since it was shot. Each flight begins with these values.
struct AmmoFlight {
    enum class Surface { Unknown, Grass, Rock, Bare };

    Ref<PlatformerCharacter2D> sourcePlayer; // the shooter; empty for an enemy's shot
    int afterEffectCriticalChance = 0;       // percent on top of the hero's
    int killedEnemies = 0, numCollisions = 0;
    bool hasTakenOff = false, isBeingDestroyed = false;
    float flyingDistance = 0;
    float collisionCooldown = 0;             // seconds in which walls don't count
    float rollsFor = 0;                      // seconds since it last touched the ground anew
    bool pausedVelocity = false;             // it hangs in the air for a while
    bool velocityPauseActive = false;        // and has stopped for that
    Vec2 storedVelocity;                     // at the end of the last frame
    Surface surfaceAhead = Surface::Unknown; // what the next wall is covered with
};

// A projectile of any kind: a bullet, a grenade, an enemy's spit. Projectiles are pooled, and each flight starts from
// the template's values; the weapon then sets the owner and the damage.
class Ammo : public Component, public ICollisionReceiver, public AmmoFlight {
public:
    // Where a wall hit's effect comes from. With World it is the current comic book's grass or rock.
    CLASS_ENUM(ParticlePolicy, World, Custom, None)

    int hitDamage = 10;
    float lifetime = 1;                     // seconds left
    float minLifeTime = 1, maxLifeTime = 1; // `lifetime` is rolled between these
    Ref<ParticleSystem> fxAmmoHit, fxAmmoHitEnemy, fxAmmoHitGrass,
        fxAmmoHitRock; // templates; the second is a hero's blood
    ParticlePolicy hitGrassPolicy = ParticlePolicy::World, hitRockPolicy = ParticlePolicy::World,
                   debrisHitWallPolicy = ParticlePolicy::World;
    Ref<SceneObject> debrisHitWall; // a template
    int numberOfWallDebris = 2;
    float maxSpeed = 0;       // 0 means no limit
    int maxNumCollisions = 1; // the projectile ends at this collision
    bool canCritical = false, igniteTarget = false, dontDealDamageOnHit = false;
    bool isPiercing = false; // through enemies; an enemy's: through heroes
    bool isRicocheting = false;
    bool isDestroyable = false;      // by a hero's shot
    bool colorableParticles = false; // sparks take the projectile's colour
    Ref<SoundTrigger> soundOnHit, ricochetSound;
    bool onHitSoundVelocityParameter = false; // hit sounds are louder at higher speed
    DamageInfo damageInfo;
    bool isSlowingDown = false, isAccelerating = false;
    float slowFactor = 0.1f, minSlowedVelocity = 2, randomMaxSlowedVelocity = -1; // -1: always `minSlowedVelocity`
    float accelerationFactor = 0.1f, accelerationStartDistance = 1, maxAcceleratedVelocity = 0;
    bool reduceDamageOverDistance = false;
    float damageReductionFactor = 0;
    bool makeTrap = false; // leaves `Trap` where it hits a wall
    Ref<SceneObject> Trap;
    Ref<SceneObject> createdProjectiles; // the projectiles into which it bursts at a wall
    bool normalToWall = false;
    int minAmmountOfAdditionalProjectiles = 0, maxAmmountOfAdditionalProjectiles = 0, basicAngle = 60;
    float minSpeedOfAdditionalProjectiles = 0, maxSpeedOfAdditionalProjectiles = 0,
          angleRandomizationOfAdditionalProjectiles = 0;
    bool attachAmmoOnCollision = false;         // it sticks to what it hits; needs an ExplodeReactionChain
    Ref<PoolableObject> bulletDistortionObject; // a template: the streak behind it
    float pushForceModifier = 1;
    bool disableInsteadOfDestroy = false; // so that the pool can use it again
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

    // The rest of the current flight's state.
    bool isCritical = false;
    std::vector<Ref<DamageableObjectBase>> hitEnemies;
    Vec3 startPosition;
    bool isLockedOnLevel = false;                           // paused in a room that the heroes left
    float pausedVelocityTime = 0;                           // seconds left
    Ref<SceneObject> eliteAmmoParticle;                     // the elite effect; hidden until an elite fires it again
    static inline float globalOnHitAmmoSoundLimitTimer = 0; // seconds; hit sounds play only below 0

    void RollCritical();          // call after changing anything that affects the chance
    void SetPiercing(bool state); // the shooter's items can also make it pierce
    void DestroyMe();             // ends the projectile; acts only once
    void ShowSpark(Vec3 offset = {}) const { ShowColoredEffect(fxAmmoHit, offset); }
    Routine EnableColliderAfter(float seconds);
    bool IsHeros() const; // true for a hero's shot or grenade, or that of a turret or drone
    // Destroys `met` if it is a projectile that can be shot down.
    static void ShootDown(const Collider& met);
    // Throws debris from `place` off the wall that was struck along `way`, which may be `reach` - 1 units further on.
    static void CreateDebris(const Ref<SceneObject>& debris, int count, Vec2 place, Vec2 way, float reach);
    // Throws debris from `place`. Each piece gets `velocity` plus a random part, which `scatter` scales.
    static void ThrowDebris(const Ref<SceneObject>& debris, int count, Vec2 place, Vec2 velocity, float scatter = 1);
    static Ref<SceneObject> WallDebrisOfWorld(); // the debris template for the current room; may be empty
    // Returns the wall's surface, from its marker. Unmarked ground is grass where it faces up, and rock elsewhere.
    static Surface SurfaceOf(const Collider& wall, Vec2 normal = {});
    // Returns the wall's normal where a projectile at `place` touches it, or the way back for one that is inside.
    static Vec2 NormalOf(const Collider& wall, Vec2 place, Vec2 way);

    void Created() override;
    void Enabled() override;
    void Start() override;
    void FixedUpdate() override;
    void Update() override;
    void TriggerEntered(const Ref<Collider>& other) override;
    void Collided(const Collision& collision) override;
    void CollisionEntered(const Collision& collision) override { Collided(collision); }

private:
    struct Authored { // the template's values that a flight may change
        int hitDamage, maxNumCollisions;
        bool isPiercing, isRicocheting, isDestroyable, canCritical;
        float gravityScale, pushForceModifier;
        Vec3 scale;
        Color color;
        DamageInfo damageInfo;
    };

    float Item(Modifier modifier) const; // the shooter's value of that modifier
    bool IsOnHeroesLayer() const;
    bool IsOrdinaryEnemys() const;
    bool IsGrenade() const { return damageInfo.weaponType == WeaponType::Grenade; }
    bool MayItemsPierce() const;
    bool HasPiercingItem() const;
    Vec2 Velocity() const;

    // The steps of a flight.
    void FindParts();
    void NoteAuthored();
    void FlyOn();
    void Reset();
    void RestoreAuthored();
    void RestoreParts();
    void TakeOff();
    void FollowRulesOfShooter();
    void CombineRicochetAndPiercing();
    void LaunchStreak();
    void Fly();
    bool HasLeftRoom() const;
    void UpdateVelocity();
    void ChangeSpeed();
    float Accelerate();
    void CountRollingAsBounces();
    void HangInAir();
    void BeginPause();
    void EndPause();
    void CountDownLifetime();
    void SettleHealth() const;
    void EndParts() const;
    void LeaveScene();
    void HandOverTo(Explosion& blast) const;
    void HandOverTo(Ammo& piece) const;

    void PlayImpact(const Ref<SoundTrigger>& sound) const;
    Ref<SceneObject> ShowEffect(const Ref<ParticleSystem>& effect, Vec3 offset = {}) const; // in the template's colour
    void ShowColoredEffect(const Ref<ParticleSystem>& effect, Vec3 offset = {}) const;
    void ChooseColorOf(const Ref<SceneObject>& part, const Ref<SceneObject>& original) const;

    // Hitting enemies and heroes, in ammo_hits.cpp.
    struct Elements {
        bool fire = false, ice = false, poison = false;
    };
    void HitEnemyAhead();
    RayHit NextOnWay() const;
    void Meet(const Ref<Collider>& other);
    void HitByTag(const Ref<Collider>& other);
    void NoteSurfaceIfMarker(const SceneObject& marker);
    void HitArmor(const SceneObject& armor);
    void HitEnemyShot(const Ref<Collider>& other);
    void HitEnemy(const Ref<Collider>& other);
    bool RollsThrough(const DamageableObjectBase& target) const;
    void EndStickOrFlyOn(const Ref<DamageableObjectBase>& target);
    bool BecomesCritical(const DamageableObjectBase* target) const;
    bool IsCriticalAtThisDistance() const;
    void TellBlastOf(const Ref<DamageableObjectBase>& target, bool isWeakSpot) const;
    void HurtNewEnemy(const Ref<DamageableObjectBase>& target, const Collider& part);
    void HurtLiving(DamageableObjectBase& target, const Collider& part);
    void ReturnBulletWithLuck() const;
    void Wound(DamageableObjectBase& target, const Collider& part);
    int DamageAfterFlight(int fullDamage) const;
    void ApplyElements(DamageableObjectBase& target) const;
    Elements ElementsOfGrenade(const DamageableObjectBase& target) const;
    Elements ElementsOfPotion() const;
    Elements RollElements(const DamageableObjectBase& target) const;
    void RewardKill(const Collider& killed);
    void TakePiercingFromItems();
    bool CutsThrough(const DamageableObjectBase* target) const;
    void ChangeDamageForNext();
    void FeedOnSoul();
    void GetBloody(const DamageableObjectBase& target) const;
    void StickTo(const Ref<DamageableObjectBase>& target);
    void HitHero(const Ref<Collider>& other);
    void ShowHitOn(const PlatformerCharacter2D& hero) const;
    void EndAtHero(PlatformerCharacter2D& hero);

    // Hitting walls, in ammo_walls.cpp.
    void HitWall(const Collider& wall);
    bool BouncesOffWalls() const;
    void HitEnemyOrShield(const Ref<Collider>& other);
    void SetOffAtWall(Vec2 normal);
    void Burst(Vec2 normal, Vec2 way) const;
    void ShowSurface(const Collider& wall, Vec2 normal);
    void ShowRock() const;
    void ShowGrass() const;
    ParticlePolicy PolicyOfShooter(ParticlePolicy policy) const;
    Ref<SceneObject> DebrisOfRock() const;
    void LeaveTrap() const;
    void BounceStickOrEnd(Vec2 way, Vec2 normal);
    void Bounce(Vec2 way, Vec2 normal);
    void FlyOffWall(Vec2 normal);
    void FinishBounce();
    void Stop();

    // Components of the projectile; any of them may be missing.
    Ref<Body> ownBody;
    Ref<SpriteRenderer> picture;
    Ref<Animator> animator;
    Ref<SceneObject> sawBloodAdd;
    Ref<Explosion> explosion;
    Ref<ExplodeReactionChain> chain;
    Ref<SinusoidVelocityModifier> wave;
    Ref<RandomRigidbodySpeedModification> randomSpeed;
    std::vector<Ref<Collider>> colliders;
    std::vector<Ref<IOnAmmoContact>> addOns;
    std::vector<Ref<IDetachOnDestroy>> trails;
    std::vector<Ref<IOnDestroy>> listeners;
    bool isSolid = false, hasTrigger = false; // a grenade is solid and may have a trigger too

    Authored authored{};
    Vec2 pausedVelocityValue;
    float minimumSlowedVelocity = 2, acceleratedSpeedMagnitude = 0;
};
