#pragma once
#include "engine/objects/component.h"

class Ammo;
class Firearm;

// What one hero shoots and strikes with.
class PlayerWeaponController : public Component {
public:
    std::vector<Ref<Firearm>> firearms, firearmsInBackpack;      // the first of each is the gun; a second its twin
    std::vector<Ref<Ammo>> ammoPrefabsList;                      // plain, ricocheting, piercing
    std::vector<Color> ammoModifierColors, ammoModifier2DColors; // without an element, ice, fire, poison
    FIELDS(ammoPrefabsList, ammoModifierColors, ammoModifier2DColors)

    void LevelStart(); // off outside of rooms

    bool isInControl = true, isAttackingMelee = false;
};
