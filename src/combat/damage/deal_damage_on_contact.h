#pragma once
#include "common/types/damage_callbacks.h"
#include "common/types/damage_info.h"
#include "engine/objects/component.h"

// Hurts a hero once when it enters the trigger. Used for blades, bites and bodies.
class DealDamageOnContact : public Component, public IDisableOnFreeze, public IDisableOnStun {
public:
    int attackDamage = 10;
    bool blockAfterDamage = false; // a hit disables the collider until other code enables it
    Vec2 damageVelocity;           // pushes the hero
    Ref<Collider> damageCollider2D;
    DamageInfo damageInfo;
    bool hitPlayer = false; // the last collider that entered was a hero's
    FIELDS(attackDamage, blockAfterDamage, damageVelocity, damageCollider2D, damageInfo, hitPlayer)

    void Start() override;
    void TriggerEntered(const Ref<Collider>& other) override;
};
