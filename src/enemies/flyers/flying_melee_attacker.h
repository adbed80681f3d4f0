#pragma once
#include "common/types/damage_callbacks.h"
#include "engine/objects/component.h"

class Animator;
class Body;
class DealDamageOnContact;
class FlippableObject;
class FlyingObject;
class ParticleSystem;
class PlatformerCharacter2D;
class SoundTrigger;

// A flyer that winds up and lunges at a hero in a straight line. It moves while its animator is in the state Attack.
class FlyingMeleeAttacker : public Component,
                            public IOnDamage,
                            public IOnChangeIsFrozen,
                            public IDisableOnFreeze,
                            public IDisableOnStun {
public:
    int attackDamage = 10;     // of a charge drone; a lunge hurts by its `damageDealer`
    float dashDuration = 0.4f; // seconds, with the wind-up
    float dashSpeed = 30;
    float dashCooldown = 1.5f;             // seconds
    Ref<DealDamageOnContact> damageDealer; // optional
    Ref<ParticleSystem> particleOnAttack;  // a template
    Ref<SceneObject> particleOnAttackTransform;
    Ref<SoundTrigger> attackSound;
    FIELDS(attackDamage, dashDuration, dashSpeed, dashCooldown, damageDealer, particleOnAttack,
           particleOnAttackTransform, attackSound)
    NEEDS("states: Attack", "parameters: Attack EndAttack")

    bool isDashing = false; // also during the wind-up
    float dashCooldownLeft = 0;
    Vec2 dashingVelocity;

    void Start() override;
    void Update() override;
    virtual bool CalculateDash(); // true when the way to the hero is free
    void OnDamage() override;
    void OnChangeIsFrozen(bool isFrozen) override;

protected:
    bool IsElite() const;
    float DistanceToPlayer() const;
    void AimDash(Vec3 target);
    void FaceDash();

    Ref<PlatformerCharacter2D> player;
    Ref<FlyingObject> flyingObject;
    Ref<FlippableObject> flippableObject;
    Ref<Animator> animator;
    Ref<Body> body;

private:
    void BecomeElite();
    bool IsHeroInReach() const;
    void BeginDash();
    void Dash();
    void WindUpOrLunge();
    void BecomeHarmfulAfterStart();
    void Lunge(Vec2 step);
    void EndDash();
    void RestLonger();

    Ref<Collider> damageDealerCollider;
    float dashTimeLeft = 0;
    bool cooliderEnabledAfterAttackStart = false;
};
