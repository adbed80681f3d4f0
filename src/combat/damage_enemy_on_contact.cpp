#include "combat/damage_enemy_on_contact.h"

COMPONENT(DamageEnemyOnContact)
