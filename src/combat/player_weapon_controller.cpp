#include "combat/player_weapon_controller.h"

COMPONENT(PlayerWeaponController)
