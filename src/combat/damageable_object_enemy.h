#pragma once
#include "combat/damageable_object_base.h"

class Animator;
class SoundTrigger;

// The damage model of enemies and bosses.
class DamageableObjectEnemy : public DamageableObjectBase {
public:
    bool canPlayerBounce = true, canPlayerStomp = true; // a stomp throws the hero up again; it kills
    bool hasAnimatorBounceStompState = false;           // it has an animation of its own for being bounced on
    bool shieldedSkeleton = false;                      // a shield weakens the next hit
    Ref<Animator> shieldAnimator;
    Ref<SoundTrigger> soundImpact;
    Ref<Collider> thisCollider;
    Vec3 averageVelocity;               // over the last moments
    bool isNinjaContractTarget = false; // heroes are paid for sparing it
    FIELDS(thisCollider, canPlayerBounce, canPlayerStomp, hasAnimatorBounceStompState, shieldAnimator, soundImpact)

    void Start() override; // it is known to the room then

    void Stun(bool value, float stunTime) {
        isStunned = value;
        actualStunTimer = stunTime;
    }
    bool isStunned = false;
    float actualStunTimer = 0; // seconds left
};
