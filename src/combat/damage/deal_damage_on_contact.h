#pragma once
#include "common/types/damage_callbacks.h"
#include "common/types/damage_info.h"
#include "engine/objects/component.h"

// Hurts a hero who comes into its trigger, once: a blade, a bite, a body.
class DealDamageOnContact : public Component, public IDisableOnFreeze, public IDisableOnStun {
public:
    int attackDamage = 10;
    bool blockAfterDamage = false; // its collider is then off, until somebody switches it on again
    Vec2 damageVelocity;           // pushes the hero
    Ref<Collider> damageCollider2D;
    DamageInfo damageInfo;
    bool hitPlayer = false; // the last thing that came in was one
    FIELDS(attackDamage, blockAfterDamage, damageVelocity, damageCollider2D, damageInfo, hitPlayer)

    void Start() override;
    void TriggerEntered(const Ref<Collider>& other) override;
};
