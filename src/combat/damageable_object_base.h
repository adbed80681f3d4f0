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

// What everything has that heroes can hurt: enemies, bosses and their parts, barrels, things that break. Heroes
// themselves are hurt by PlatformerCharacter2D::DamagePlayer.
//
// Its rules are spread over the files of the folder damage: hits, health_bars, status_effects, elites and death.
class DamageableObjectBase : public SyncedObject {
public:
    // What it is.
    int Health = 100;
    int initialHealth = 0; // what it had when it appeared
    DamageInfo damageInfo; // its source says what this is, its power what froze it
    bool isBoss = false;
    bool isSpawn = false; // made by another enemy: nothing is gained by killing it
    bool isInvulnerable = false, isImmovable = false;
    bool isImmuneToFire = false, isImmuneToCold = false, isImmuneToPoison = false;
    Ref<DamageableObjectBase> parentDamageableObjectEnemy; // the whole, which is hurt with this part
    bool isElite = false;
    float eliteHealthModifier = 6;      // 1 for a kind that is never an elite
    bool isIsEliteDefined = false;      // by whoever made it, and so not left to chance
    bool isNinjaContractTarget = false; // heroes are paid for killing it by hand
    Ref<Body> thisRigidbody;
    Vec3 averageVelocity; // over the last moments

    // How it shows a hit.
    Ref<ParticleSystem> fxOnHit;               // a template
    Ref<Animator> animator, headAnimator;      // Hit, HitMelee and Dead are triggers, HitType is 1 or 2
    bool randomizeInitialAnimationTime = true; // so that two of a kind don't move alike
    Ref<SoundTrigger> soundImpact, soundPain;
    bool notDisplayHealth = false; // neither a bar nor numbers
    Ref<HealthBar> healthBar;
    Ref<SceneObject> hitNumber;      // a template
    Ref<SceneObject> hitNumberPoint; // the bar stands there too
    bool healthBarOnParentHitNumberPointParent = false;
    float flashIntensity = 2; // of the white
    bool isHitList = false;   // only the renderers of the list flash, or all but them
    std::vector<Ref<SpriteRenderer>> spriteRendererNoHitList;

    // The last hit.
    DamageInfo lastDamageInfo;
    int lastDamageTakenValue = 0;
    Ref<PlatformerCharacter2D> lastDamageSourcePlatformerCharacter2D; // fire and poison count for that hero
    Ref<ComboSystem> comboSystem;                                     // of the hero who hit it first
    std::vector<Ref<IOnDamage>> RegisteredIOnDamages;

    // Fire, poison and frost end each other; it may be stunned beside any of them. Timers are seconds left.
    bool isBurning = false, isPoisoned = false, isFrozen = false, isStunned = false;
    float burningTimer = 2, poisonTimer = 0, freezeTimer = 0, iceBlastTimer = 0, actualStunTimer = 0;
    float burningDuration = 2, poisonDuration = 2;
    int burningDamage = 0, poisonDamage = 0;               // of each tick, give or take a little
    float toBurnTimer = 0.5f, timeBetweenPoisonDamage = 0; // until the next one: poison bites at once
    DamageInfo burningDamageSource, poisonDamageSource;
    Ref<ParticleSystem> burningParticles, poisonParticles; // templates
    Ref<ParticleSystem> burningParticlesInstance, poisonParticlesInstance;
    Ref<SceneObject> stunStars; // lent by the pool while they are seen

    // Its end.
    bool isDead = false;
    Vec3 destructionVelocity;                        // of the hit that killed it
    Ref<ParticleSystem> fxOnDeath, fxNonGoreOnDeath; // templates; the second for players who want no blood
    Ref<SceneObject> onDeathParticlePoint;           // where effects appear; the object's own place without it
    Ref<SoundTrigger> soundDeath;
    bool hasDeadAnimation = false, destroyOnDeadAnimationEnd = false;
    bool waitForAllChildsToDie = false;            // it stays until this is off
    Ref<SceneObject> objectDestroyedOnDestruction; // in place of this one
    float destructionDelay = 0.1f;                 // seconds
    std::vector<Ref<IOnDestroy>> RegisteredIOnDestroyCustoms;

    // What its room keeps of it, and hands to whoever takes its place.
    bool overwrittenValues = false; // it has taken somebody's place
    bool counted = false;           // among the enemies met on this page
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
           dependantSpawnerAlreadySpawned)

    // `velocity` is the way the hit came, `pushForceModifier` how strongly it pushes. Without a hero it is the first.
    virtual void Hit(int damage, Vec3 velocity, DamageInfo attackerDamageInfo, Vec3 lasthitposition,
                     const Ref<PlatformerCharacter2D>& damageSourcePlatformerCharacter2D, float pushForceModifier);
    // Both act once in a life. The second shows the end, which may come long after the death.
    virtual void Kill(Vec3 velocity, const Ref<PlatformerCharacter2D>& killerPlatformerCharacter2D);
    void DestroyMe();
    float getHealthPercentage() const { return float(Health) / float(initialHealth); } // 1 is unhurt
    void SetLastDamageType(const DamageInfo& info) { lastDamageInfo = info; }
    Vec3 EffectPoint() const { return onDeathParticlePoint ? onDeathParticlePoint->Position() : Position(); }

    // Damage is that of a tick in the first comic book, and grows with the later ones. Times are seconds.
    void Ignite(int damage, float duration, const DamageInfo& info);
    void Ignite(const DamageInfo& info); // an ordinary fire
    void Poison(int damage, float duration, const DamageInfo& info);
    void Poison(const DamageInfo& info); // an ordinary poison
    void Detoxify();
    void SetIsFrozen(bool value, float duration = 2, Powers power = Powers::None); // never shortens a frost
    void RecalculateElementalTimers(const Ref<PlatformerCharacter2D>& player);     // longer by the hero's items
    void Stun(bool value, float stunTime);
    Routine StunAfterFrame(bool value, float stunTime);

    void MakeElite(); // its health and what it is worth; an enemy's look is MakeEliteEnemy
    void CreateHealthBar();
    void DestroyHealthBarIfElite();
    void UpdateHealthBarPosition();

    // Of all that flashes. Without a material each gets its own back.
    void SetColor(Color color);
    void FlashChangeShaderAndColorSprite(Asset<Material> material, Color color, float intensity);
    Routine hitFlash();
    Routine poisonFlash();

    void CopyValues(const DamageableObjectBase& other); // before its start, of the one whose place it takes
    void SetInitalPosition();
    void CreateLightSource(); // in a dark room

    void Created() override;
    void Start() override;
    void Update() override;
    void Disabled() override;
    void Destroyed() override;

protected:
    void TellBar(AnimatorName flag, bool value) const;

    bool hasStarted_ = false;
    bool isFlashMaterialSet = false;

private:
    enum Effect { FireStart, FireEnd, PoisonStart, PoisonEnd, FrozenStart, FrozenEnd, MeleeHit, kEffects };
    struct Flashing {
        Ref<SpriteRenderer> renderer;
        Asset<Material> material; // its own, while it flashes
    };

    // The steps of Start.
    void RecogniseBoss();
    void FindRenderers();
    void DecideElite();
    void TakeBossBar();
    void CountAsMet();
    void PreparePools();
    void PrepareStatusEffects();

    // The steps of a hit.
    void PlayHitSounds();
    int Scale(int damage, const DamageInfo& info) const;
    void PassOn(int damage, Vec3 velocity, DamageInfo info, float pushForceModifier);
    void ShowHitNumber(int damage, const DamageInfo& info);
    void ShowHitEffects(Vec3 velocity, Vec3 place, const DamageInfo& info) const;
    void ShowHealth() const;
    void PlayHitAnimation(const DamageInfo& info);
    static void StartHitAnimation(Animator& figure);

    // The steps of a frame.
    void MeasureVelocity();
    void UpdateHealthBar();
    void UpdateFrost();
    void UpdatePoison();
    void UpdateFire();
    void UpdateStun();

    void ShowEffect(Effect effect) const;
    void ShowFire(bool burns);
    void ShowPoison(bool poisoned);
    void HoldStill();
    void HideStars();

    // The steps of its end.
    void Reward(const Ref<PlatformerCharacter2D>& killer);
    void Drop(const Ref<PlatformerCharacter2D>& killer);
    void ShowDeath() const;
    void FallApart();
    void ReleaseBar();

    std::array<Ref<SceneObject>, kEffects> effects_; // templates
    std::vector<Flashing> flashing_;
    bool wasDestroyed_ = false;
    Ref<SoundEventEmitter> impact_;
    float painPause_ = 0; // seconds until it cries out again
    Vec3 barOffset_, barFollowed_;
    float velocityTime_ = 0;
    Vec3 velocityFrom_;
};
