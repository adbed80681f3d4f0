#include "combat/melee_weapon.h"

COMPONENT(MeleeWeapon)
