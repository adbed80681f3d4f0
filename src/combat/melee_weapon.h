#pragma once
#include "engine/objects/component.h"

class PlatformerCharacter2D;

// What a hero strikes with.
class MeleeWeapon : public Component {
public:
    int meleeAttackDamage = 0;
    Ref<PlatformerCharacter2D> player; // whose it is
    FIELDS(meleeAttackDamage)

    void Assign(const Ref<PlatformerCharacter2D>& hero) { player = hero; }
};
