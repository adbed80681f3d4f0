#pragma once
#include "common/types/damage_info.h"
#include "engine/objects/component.h"

// The puddle that a poisonous shot leaves.
// TODO: hurting heroes and fading away.
class Poisontrap : public Component {
public:
    DamageInfo damageInfo; // copied from the shot
    FIELDS(damageInfo)
};
