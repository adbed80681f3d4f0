#pragma once
#include "combat/damage_callbacks.h"
#include "engine/objects/component.h"

// Makes its object's end a blast: that of a grenade, a rocket, a barrel, some enemies.
class Explosion : public Component, public IOnDestroy {
public:
    float radius = 0;
    int damage = 0; // in the middle
    bool doExplode = false;
    FIELDS(radius, damage, doExplode)

    void SetDamage(int value) { damage = value; }
    void OnDestroyCustom() override {}
};
