#include "combat/player_weapon_controller.h"

#include "world/world.h"

void PlayerWeaponController::LevelStart() {
    SetEnabled(World::IsInRoom());
}

COMPONENT(PlayerWeaponController)
