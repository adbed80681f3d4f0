#include "combat/player_weapon_controller.h"

#include "combat/firearm.h"
#include "engine/time.h"
#include "world/world.h"

void PlayerWeaponController::LevelStart() {
    SetEnabled(World::IsInRoom());
}

void PlayerWeaponController::SwapWeapon() {
    if (firearmsInBackpack.empty()) return;
    for (const Ref<Firearm>& gun : firearms) gun->Object().SetActive(false);
    std::swap(firearms, firearmsInBackpack);
    for (const Ref<Firearm>& gun : firearms) gun->Object().SetActive(true);
}

void PlayerWeaponController::Update() {
    timeSinceWasInCombat += Time::Delta();
    timeSinceWasShooting += Time::Delta();
    timeSinceLastMeleeAttack += Time::Delta();
}

COMPONENT(PlayerWeaponController)
