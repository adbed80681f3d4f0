#pragma once
#include "combat/damage_info.h"
#include "engine/objects/component.h"

class PlatformerCharacter2D;

// Notices a hero that is inside its trigger, and can hurt it again and again.
class CheckPlayerTrigger : public Component {
public:
    bool playerInside = false;
    Ref<PlatformerCharacter2D> playerInsidePlatformerCharacter2D; // who entered last
    bool dealDamage = false;
    float damageCooldownStart = 0, damageCooldown = 0; // seconds between two hits, and until the next
    int attackDamage = 10;
    Vec2 damageVelocity;
    DamageInfo damageInfo;
    FIELDS(dealDamage, damageCooldownStart, attackDamage, damageVelocity, damageInfo)

    void Update() override;
    void TriggerEntered(const Ref<Collider>& other) override;
    void TriggerLeft(const Ref<Collider>& other) override;
};

// What hurts a hero once, on touch.
class DealDamageOnContact : public Component {
public:
    int attackDamage = 10;
    FIELDS(attackDamage)
};
