#pragma once
#include "combat/damage_callbacks.h"
#include "combat/damage_info.h"
#include "coop/synced_object.h"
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
class DamageableObjectBase : public SyncedObject {
public:
    int Health = 100;
    Ref<ParticleSystem> fxOnHit, fxOnDeath, fxNonGoreOnDeath; // templates; the last for players who want no blood
    Ref<SceneObject> onDeathParticlePoint;                    // where effects appear; the object's own place without it
    Ref<Animator> animator, headAnimator;                     // Hit, HitMelee and Dead are triggers, HitType is 1 or 2
    bool hasDeadAnimation = false, destroyOnDeadAnimationEnd = false;
    bool randomizeInitialAnimationTime = true; // so that two of a kind don't move alike
    Ref<SoundTrigger> soundImpact, soundPain, soundDeath;
    bool notDisplayHealth = false; // neither a bar nor numbers
    Ref<SceneObject> hitNumber;    // a template
    Ref<SceneObject> hitNumberPoint;
    bool healthBarOnParentHitNumberPointParent = false;
    Ref<SceneObject> objectDestroyedOnDestruction; // in place of this one
    float destructionDelay = 0.1f;                 // seconds
    bool isHitList = false;                        // only the renderers of the list flash, or all but them
    std::vector<Ref<SpriteRenderer>> spriteRendererNoHitList;
    DamageInfo damageInfo; // its source says what this is
    bool isSpawn = false;  // made by another enemy: nothing is gained by killing it
    Ref<HealthBar> healthBar;
    Vec3 destructionVelocity; // of the hit that killed it
    bool isBurning = false, isFrozen = false, isPoisoned = false;
    float burningDuration = 2, freezeTimer = 0, poisonDuration = 2; // seconds
    int burningDamage = 0, poisonDamage = 0;
    DamageInfo lastDamageInfo;
    bool isDead = false;
    int initialHealth = 0; // what it had when it appeared
    bool isBoss = false;
    bool isInvulnerable = false;
    float flashIntensity = 2;                              // of the white that shows a hit
    Ref<DamageableObjectBase> parentDamageableObjectEnemy; // the whole, which is hurt with this part
    bool waitForAllChildsToDie = false;                    // it stays until this is off
    bool counted = false;                                  // among the enemies met on this page
    Vec3 initialPosition;
    FIELDS(Health, fxOnHit, fxOnDeath, fxNonGoreOnDeath, onDeathParticlePoint, animator, hasDeadAnimation, headAnimator,
           randomizeInitialAnimationTime, soundImpact, soundPain, soundDeath, notDisplayHealth, hitNumber,
           hitNumberPoint, healthBarOnParentHitNumberPointParent, objectDestroyedOnDestruction, destructionDelay,
           isHitList, spriteRendererNoHitList, destroyOnDeadAnimationEnd, damageInfo, isSpawn, isBurning, isFrozen,
           burningDuration, freezeTimer, isPoisoned, poisonDamage, poisonDuration, lastDamageInfo, isDead,
           initialHealth, isBoss, isInvulnerable, flashIntensity, parentDamageableObjectEnemy, waitForAllChildsToDie,
           counted, initialPosition)

    int lastDamageTakenValue = 0;
    std::vector<Ref<IOnDestroy>> RegisteredIOnDestroyCustoms;
    std::vector<Ref<IOnDamage>> RegisteredIOnDamages;
    Ref<ComboSystem> comboSystem; // of the hero who hit it first
    Ref<PlatformerCharacter2D> lastDamageSourcePlatformerCharacter2D;
    Ref<Body> thisRigidbody;
    Vec3 averageVelocity; // over the last moments
    bool isStunned = false;
    float actualStunTimer = 0; // seconds left

    // `velocity` is the way the hit came, `pushForceModifier` how strongly it pushes.
    virtual void Hit(int damage, Vec3 velocity, DamageInfo attackerDamageInfo, Vec3 lasthitposition,
                     const Ref<PlatformerCharacter2D>& damageSourcePlatformerCharacter2D, float pushForceModifier);
    virtual void Kill(Vec3 velocity, const Ref<PlatformerCharacter2D>& killerPlatformerCharacter2D);
    void DestroyMe();                                                                  // shows its end
    float getHealthPercentage() const { return float(Health) / float(initialHealth); } // 1 is unhurt
    void SetColor(Color color);                                                        // of all that flashes
    void UpdateHealthBarPosition();

    void Ignite(const DamageInfo& info);
    void SetIsFrozen(bool frozen, float duration = 2);
    void Poison(int damage, float duration, const DamageInfo& info);
    void RecalculateElementalTimers(const Ref<PlatformerCharacter2D>& player); // by the hero's items
    void Stun(bool value, float stunTime);

    void Created() override;
    void Start() override;
    void Update() override;
    void Disabled() override;

private:
    struct Flashing {
        Ref<SpriteRenderer> renderer;
        Asset<Material> material; // its own, while it is white
    };

    // The steps of Start.
    void RecogniseBoss();
    void FindRenderers();
    void CreateHealthBar();
    void TakeBossBar();
    void CountAsMet();
    void PreparePools();

    // The steps of a hit.
    int Scale(int damage, const DamageInfo& info) const;
    void PlayHitSounds();
    void PassOn(int damage, Vec3 velocity, DamageInfo info, float pushForceModifier);
    void ShowHitNumber(int damage, const DamageInfo& info);
    void ShowHitEffect(Vec3 velocity, Vec3 place) const;
    void PlayHitAnimation(const DamageInfo& info);
    void TellBar(AnimatorName flag, bool value) const;
    void ReleaseBar();
    Routine HitFlash();
    Routine PoisonFlash();
    void SetWhite(bool isWhite);

    void Reward(const Ref<PlatformerCharacter2D>& killer);
    Vec3 EffectPoint() const;
    void MeasureVelocity();

    std::vector<Flashing> flashing_;
    bool isWhite_ = false;
    bool wasDestroyed_ = false;
    Ref<SoundEventEmitter> impact_;
    float painPause_ = 0; // seconds until it cries out again
    Vec3 barOffset_, barFollowed_;
    float velocityTime_ = 0;
    Vec3 velocityFrom_;
};
