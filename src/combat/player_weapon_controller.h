#pragma once
#include "engine/objects/component.h"

// What one hero shoots and strikes with.
class PlayerWeaponController : public Component {
public:
    void LevelStart(); // off outside of rooms

    bool isInControl = true, isAttackingMelee = false;
};
