#pragma once
#include "combat/damageable_object_base.h"

// The damage model of enemies and bosses.
class DamageableObjectEnemy : public DamageableObjectBase {
public:
    bool canPlayerBounce = true, canPlayerStomp = true; // a stomp throws the hero up again; it kills
    bool hasAnimatorBounceStompState = false;           // it has an animation of its own for being bounced on
    bool shieldedSkeleton = false;                      // a shield weakens the next hit
    Ref<Animator> shieldAnimator;
    Ref<Collider> thisCollider;
    bool isNinjaContractTarget = false; // heroes are paid for sparing it
    FIELDS(thisCollider, canPlayerBounce, canPlayerStomp, hasAnimatorBounceStompState, shieldAnimator)

    void Start() override; // it is known to the room then
};
