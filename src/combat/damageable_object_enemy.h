#pragma once
#include "combat/damageable_object_base.h"

// The damage model of enemies and bosses.
class DamageableObjectEnemy : public DamageableObjectBase {
public:
    bool shieldedSkeleton = false; // a shield weakens the next hit
};
