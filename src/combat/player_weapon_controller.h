#pragma once
#include "engine/objects/component.h"

class Ammo;
class Crosshair;
class Firearm;

// What one hero shoots and strikes with.
class PlayerWeaponController : public Component {
public:
    std::vector<Ref<Firearm>> firearms, firearmsInBackpack; // the first of each is the gun; a second its twin
    int chosenSlot = 0;                                     // 1 or 2: where the gun in hand belongs
    bool hasChargingWeapon = false;
    Ref<Crosshair> crosshair;
    Ref<SceneObject> cameraPoint;             // 10 units toward the aim: the camera looks there
    std::vector<Ref<SceneObject>> firePoints; // where shots come from while there is no gun
    bool isInControl = true, isShooting = false;
    float timeSinceWasInCombat = 999, timeSinceWasShooting = 999;
    bool isAttackingMelee = false;
    float timeSinceLastMeleeAttack = 0;
    std::vector<Ref<Ammo>> ammoPrefabsList;                      // plain, ricocheting, piercing
    std::vector<Color> ammoModifierColors, ammoModifier2DColors; // without an element, ice, fire, poison
    FIELDS(cameraPoint, firePoints, ammoPrefabsList, ammoModifierColors, ammoModifier2DColors)

    bool wasInCombatRecently() const { return timeSinceWasInCombat <= 1; }
    void LevelStart(); // off outside of rooms
    void SwapWeapon(); // with the one in the backpack, if there is one
    void zeroSpread() {}
    void fullAmmo() {}
    void ResetGrenade() {}

    void Update() override;
};
