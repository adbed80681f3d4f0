#include "combat/damageable_object_enemy.h"

COMPONENT(DamageableObjectEnemy, Order{order::kDamageModel})
