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
    rate_ = std::min(kMostOften, rate_ * overchargeMultiply * (1 + bonus));
    critical_ += overchargeCritical + int(bonus);
    ChargeGuns();
}

// The hero may take another gun meanwhile.
void Overcharge::Update() {
    TimedPower::Update();
    if (isActive) ChargeGuns();
}

void Overcharge::Undo() {
    TimedPower::Undo();
    rate_ = 1;
    critical_ = 0;
    ChargeGuns();
}

void Overcharge::ChargeGuns() const {
    const Ref<PlayerWeaponController> weapons = player->playerWeaponController;
    if (!weapons) return;
    for (const auto* guns : {&weapons->firearms, &weapons->firearmsInBackpack})
        for (const Ref<Firearm>& gun : *guns) {
            if (!gun) continue;
            gun->overchargingModifier = rate_;
            gun->overchargingCritcal = critical_;
        }
}
COMPONENT(Overcharge)
