#pragma once
#include "common/types/damage_info.h"
#include "engine/objects/component.h"

// The puddle that a poisonous shot leaves.
class Poisontrap : public Component {
public:
    DamageInfo damageInfo; // that of the shot
    FIELDS(damageInfo)
};
