#pragma once
#include "engine/objects/component.h"

// A bubble that grows around the hero and takes away the projectiles that it touches.
class SuperPowerShield : public Component {
public:
    bool isSuperPower = true; // else a combo shield burst
    FIELDS(isSuperPower)
};
