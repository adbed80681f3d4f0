#include "hero/powers/overcharge.h"

#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "hero/platformer_character_2d.h"

namespace {
constexpr float kMostOften = 10; // times as fast as a gun fires, however often it is overcharged meanwhile
}

void Overcharge::ApplyPower() {
    if (!isActive) TimedPower::ApplyPower();
    const float bonus = Item(Modifier::OverChargePowerUp) * 0.01f;
    for (const Ref<Firearm>& gun : player->playerWeaponController->firearms) {
        gun->overchargingModifier = std::min(kMostOften, gun->overchargingModifier * overchargeMultiply * (1 + bonus));
        gun->overchargingCritcal += overchargeCritical + int(bonus);
    }
}

void Overcharge::Undo() {
    TimedPower::Undo();
    const Ref<PlayerWeaponController> weapons = player->playerWeaponController;
    if (!weapons) return;
    for (const auto* guns : {&weapons->firearms, &weapons->firearmsInBackpack})
        for (const Ref<Firearm>& gun : *guns) {
            if (!gun) continue;
            gun->overchargingModifier = 1;
            gun->overchargingCritcal = 0;
        }
}
COMPONENT(Overcharge)
