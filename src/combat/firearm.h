#pragma once
#include "engine/objects/component.h"

// A gun, of a hero or of an enemy.
class Firearm : public Component {
public:
    int damage = 0; // of one projectile
    float enemyPushKnockbackModifier = 1;
    FIELDS(damage, enemyPushKnockbackModifier)

    int GetDamage() const { return damage; }
    virtual void SetDamage(int tDamage) { damage = tDamage; }
};
