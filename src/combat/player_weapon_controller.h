#pragma once
#include "engine/objects/component.h"

// What one hero shoots and strikes with.
class PlayerWeaponController : public Component {
public:
    bool isInControl = true, isAttackingMelee = false;
};
