#pragma once
#include "common/types/damage_callbacks.h"
#include "common/types/damage_info.h"
#include "core/synced_object.h"
#include "engine/animation/animator.h"
#include "engine/render/material.h"

class Body;
class ComboSystem;
class HealthBar;
class ParticleSystem;
class PlatformerCharacter2D;
class SoundEventEmitter;
class SoundTrigger;
class SpriteRenderer;

// Base of everything that heroes can hurt: enemies, bosses and their parts, barrels and breakable things. Heroes
// themselves are hurt by PlatformerCharacter2D::DamagePlayer.
//
// The implementation is in the folder damage/: hits, health_bars, status_effects, elites and death.
class DamageableObjectBase : public SyncedObject {
public:
    // Health and kind.
    int Health = 100;
    int initialHealth = 0; // the health with which it spawned
    DamageInfo damageInfo; // `source` is this object's kind; `activeSuperPower` is the power that froze it
    bool isBoss = false;
    bool isSpawn = false;        // summoned by another enemy; killing it gives no reward
    bool isInvulnerable = false; // to hits; a stomp still kills an enemy with `canPlayerStomp`
    bool isImmovable = false;
    bool isImmuneToFire = false, isImmuneToCold = false, isImmuneToPoison = false;
    Ref<DamageableObjectBase> parentDamageableObjectEnemy; // the main body, which shares this part's damage
    bool isElite = false;
    float eliteHealthModifier = 6;      // 1 for a kind that is never an elite
    bool isIsEliteDefined = false;      // the spawner has set `isElite`, so it is not rolled
    bool isNinjaContractTarget = false; // the target of a contract, to be killed in melee
    Ref<Body> thisRigidbody;
    Vec3 averageVelocity; // over the last moments

    // Hit effects.
    Ref<ParticleSystem> fxOnHit;               // a template
    Ref<Animator> animator, headAnimator;      // Hit, HitMelee and Dead are triggers, HitType is 1 or 2
    bool randomizeInitialAnimationTime = true; // so that enemies of one kind don't move in step
    Ref<SoundTrigger> soundImpact, soundPain;
    bool notDisplayHealth = false; // shows neither a health bar nor hit numbers
    Ref<HealthBar> healthBar;
    Ref<SceneObject> hitNumber;      // a template
    Ref<SceneObject> hitNumberPoint; // also the place of the health bar
    bool healthBarOnParentHitNumberPointParent = false;
    float flashIntensity = 2; // of the white hit flash
    bool isHitList = false;   // true: only the listed renderers flash; false: all others do
    std::vector<Ref<SpriteRenderer>> spriteRendererNoHitList;

    // The last hit.
    DamageInfo lastDamageInfo;
    int lastDamageTakenValue = 0;
    std::array<int, 2> damageByHero{};                                // that each has dealt so far
    Ref<PlatformerCharacter2D> lastDamageSourcePlatformerCharacter2D; // also credited with fire and poison damage
    Ref<ComboSystem> comboSystem;                                     // of the hero who hit it first
    std::vector<Ref<IOnDamage>> RegisteredIOnDamages;

    // Status effects. Fire, poison and frost end each other; a stun combines with any of them. Timers are seconds left.
    bool isBurning = false, isPoisoned = false, isFrozen = false, isStunned = false;
    float burningTimer = 2, poisonTimer = 0, freezeTimer = 0, iceBlastTimer = 0, actualStunTimer = 0;
    float burningDuration = 2, poisonDuration = 2, freezeDuration = 0; // of the last one
    int burningDamage = 0, poisonDamage = 0;                           // per tick, with a small random spread
    float toBurnTimer = 0.5f, timeBetweenPoisonDamage = 0;             // seconds until the next tick
    DamageInfo burningDamageSource, poisonDamageSource;
    Ref<ParticleSystem> burningParticles, poisonParticles; // templates
    Ref<ParticleSystem> burningParticlesInstance, poisonParticlesInstance;
    Ref<SceneObject> stunStars; // taken from the pool while the stun lasts

    // Death.
    bool isDead = false;
    Vec3 destructionVelocity;                        // of the hit that killed it
    Ref<ParticleSystem> fxOnDeath, fxNonGoreOnDeath; // templates; the second is for no-blood mode
    Ref<SceneObject> onDeathParticlePoint;           // where effects appear; optional
    Ref<SoundTrigger> soundDeath;
    bool hasDeadAnimation = false, destroyOnDeadAnimationEnd = false;
    bool waitForAllChildsToDie = false;            // delays the destruction while it is true
    Ref<SceneObject> objectDestroyedOnDestruction; // destroyed instead of this object
    float destructionDelay = 0.1f;                 // seconds
    std::vector<Ref<IOnDestroy>> RegisteredIOnDestroyCustoms;

    // State that the room saves and copies to an enemy that replaces this one.
    bool overwrittenValues = false; // this enemy has replaced another
    bool isHealthScaled = false;    // its health already allows for the run's difficulty
    bool counted = false;           // already counted among the enemies met on this page
    Vec3 initialPosition;
    bool isInsideTeleport = false, isInsideDoors = false, dependantSpawnerAlreadySpawned = false;
    int numberOfShieldDrone = 0;

    FIELDS(Health, fxOnHit, fxOnDeath, fxNonGoreOnDeath, onDeathParticlePoint, animator, hasDeadAnimation, headAnimator,
           randomizeInitialAnimationTime, soundImpact, soundPain, soundDeath, notDisplayHealth, hitNumber,
           hitNumberPoint, healthBarOnParentHitNumberPointParent, objectDestroyedOnDestruction, destructionDelay,
           isHitList, spriteRendererNoHitList, destroyOnDeadAnimationEnd, damageInfo, isSpawn, burningParticles,
           toBurnTimer, destructionVelocity, isBurning, burningDamage, isFrozen, burningTimer, burningDuration,
           freezeTimer, iceBlastTimer, isPoisoned, poisonParticles, poisonDamage, poisonTimer, poisonDuration,
           lastDamageInfo, isDead, initialHealth, isBoss, isImmuneToFire, isImmuneToCold, isImmuneToPoison,
           isInvulnerable, isImmovable, flashIntensity, parentDamageableObjectEnemy, waitForAllChildsToDie, counted,
           isElite, eliteHealthModifier, initialPosition, isInsideTeleport, numberOfShieldDrone, isInsideDoors,
           dependantSpawnerAlreadySpawned, isHealthScaled, isNinjaContractTarget)
    NEEDS("animator parameters: Hit? HitType? HitMelee? Dead? Bounce? BounceStomp?",
          "animator states if destroyOnDeadAnimationEnd: Dead")

    // `velocity` is the direction of the hit and `pushForceModifier` the strength of its push. Without a hero the hit
    // counts for the first hero.
    virtual void Hit(int damage, Vec3 velocity, DamageInfo attackerDamageInfo, Vec3 lasthitposition,
                     const Ref<PlatformerCharacter2D>& damageSourcePlatformerCharacter2D, float pushForceModifier);
    // Each of these acts only once. Kill marks the object dead; DestroyMe removes it with its effects, possibly much
    // later.
    virtual void Kill(Vec3 velocity, const Ref<PlatformerCharacter2D>& killerPlatformerCharacter2D);
    void DestroyMe();
    float getHealthPercentage() const { return float(Health) / float(initialHealth); } // 1 is unhurt
    void SetLastDamageType(const DamageInfo& info) { lastDamageInfo = info; }
    Vec3 EffectPoint() const { return onDeathParticlePoint ? onDeathParticlePoint->Position() : Position(); }

    // `damage` is per tick in the first comic book and is scaled up in later ones. Durations are seconds.
    void Ignite(int damage, float duration, const DamageInfo& info);
    void Ignite(const DamageInfo& info); // with the default damage and duration
    void Poison(int damage, float duration, const DamageInfo& info);
    void Poison(const DamageInfo& info); // with the default damage and duration
    void SetIsBurning(bool burns);       // false puts it out
    void Detoxify();
    void SetIsFrozen(bool value, float duration = 2, Powers power = Powers::None); // never shortens a frost
    void RecalculateElementalTimers(const Ref<PlatformerCharacter2D>& player);     // extends them by the hero's items
    void Stun(bool value, float stunTime);
    Routine StunAfterFrame(bool value, float stunTime);

    void MakeElite(); // raises health and rewards; MakeEliteEnemy adds the look
    void CreateHealthBar();
    void ShowHealth() const; // call after changing the health by hand
    void DestroyHealthBarIfElite();
    void UpdateHealthBarPosition();

    // These set all renderers that flash. An empty `material` restores each renderer's own.
    void SetColor(Color color);
    void FlashChangeShaderAndColorSprite(Asset<Material> material, Color color, float intensity);
    void EndFlash() { FlashChangeShaderAndColorSprite({}, {}, 0); }
    Routine hitFlash();
    Routine poisonFlash();

    void CopyValues(const DamageableObjectBase& other); // call before Start; `other` is the replaced enemy
    void StandInFor(const DamageableObjectBase& other); // to the page's statistics and a contract it is that enemy
    void SetInitalPosition();
    void CreateLightSource(); // only in dark rooms

    void Created() override;
    void Start() override;
    void Update() override;
    void Disabled() override;
    void Destroyed() override;
    void PreparePools(); // a step of Start that may be done ahead, while the page loads

protected:
    virtual void CountAsMet(); // by the page's statistics
    void TellBar(AnimatorName flag, bool value) const;
    void HoldOrRelease(); // holds it while it is frozen or stunned

    bool hasStarted_ = false;
    bool isFlashMaterialSet = false;

private:
    enum Effect { FireStart, FireEnd, PoisonStart, PoisonEnd, FrozenStart, FrozenEnd, MeleeHit, kEffects };
    struct Flashing {
        Ref<SpriteRenderer> renderer;
        Asset<Material> material; // the renderer's own material, kept during a flash
    };

    void CopyRankAndHealth(const DamageableObjectBase& other);
    void CopyStatusEffects(const DamageableObjectBase& other);

    // The steps of Start.
    void DecideRankAndHealth();
    void ScaleHealth(bool isOfBoss);
    void PrepareLooks();
    void FindComponents();
    void ExpectStoredCompanions() const;
    void ApplyVotesOfAudience();
    void RecordPositions();
    void DecideElite();
    void NoteFlashingSprites();
    bool IsEnemyOfPage() const;
    void ChooseBloodlessDeath();
    void SetUpAnimators();
    void TakeBossBar();
    void PrepareStatusEffects();

    // The steps of a hit.
    void PlayHitSounds();
    float CriticalFactor() const;
    void HitWhole(int healthTaken, Vec3 velocity, DamageInfo info, float pushForceModifier);
    void ShowHitNumber(int damage, const DamageInfo& info);
    void ShowHitEffects(Vec3 velocity, Vec3 place, const DamageInfo& info) const;
    void ReactToHit(int damage, const DamageInfo& info);
    void PlayHitAnimation(const DamageInfo& info);
    void WearFlash(const Asset<Material>& flash);
    void WearOwnMaterials();
    static void StartHitAnimation(Animator& figure);

    // The steps of a frame.
    void MeasureVelocity();
    void UpdateHealthBar();
    void UpdateFrost();
    void UpdatePoison();
    void UpdateFire();
    void UpdateStun();
    void DestroyAfterDeathScene();

    // Status effects.
    void ShowEffect(Effect effect) const;
    void SetIsPoisoned(bool poisoned);
    void Freeze(float duration, Powers power);
    void Thaw();
    void FollowFrost();
    bool IsInDeathScene() const;
    void BeginStun(float seconds);
    void EndStun();
    void HideStars();
    void HoldComponents();
    void ReleaseComponents();
    void HoldAnimators();

    // The steps of dying.
    void TellComponentsOfEnd();
    void ReleaseBar();

    std::array<Ref<SceneObject>, kEffects> effects_; // templates
    std::vector<Ref<Component>> heldParts_;          // that frost or a stun has switched off
    std::vector<Flashing> flashing_;
    bool wasDestroyed_ = false;
    Ref<SoundEventEmitter> impact_;
    float painPause_ = 0; // seconds until `soundPain` may play again
    Vec3 barOffset_, barFollowed_;
    float velocityTime_ = 0;
    Vec3 velocityFrom_;
};
