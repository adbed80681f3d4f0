#include "hero/powers/overcharge.h"

#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "engine/time.h"
#include "hero/platformer_character_2d.h"

namespace {
constexpr float kMostOften = 10; // times as fast as a gun fires, however often it is overcharged meanwhile
}

// Each use makes the guns faster still, for its own time. Aura and frame last as long as the latest one.
void Overcharge::ApplyPower() {
    if (isActive) TimedPower::Undo(); // only the aura of the use before: Overcharge::Undo would end its charge, too
    TimedPower::ApplyPower();
    uses_.push_back(Duration());
    ChargeGuns();
}

// Lets the time of each use run out. The guns are charged in every frame, because the hero may take another one.
void Overcharge::Update() {
    TimedPower::Update();
    if (!isActive) return;
    for (float& left : uses_) left -= Time::Delta();
    std::erase_if(uses_, [](float left) { return left <= 0; });
    ChargeGuns();
}

void Overcharge::Undo() {
    TimedPower::Undo();
    uses_.clear();
    ChargeGuns();
}

// Lets all guns of the hero fire as fast as the uses that are running make them. Each use multiplies their rate of
// fire, and adds to the chance of critical shots.
void Overcharge::ChargeGuns() const {
    const int uses = int(uses_.size());
    const float itemBonus = Item(Modifier::OverChargePowerUp) * 0.01f; // a part of the power's own strength
    const float rateOfOne = overchargeMultiply * (1 + itemBonus);
    const int criticalOfOne = overchargeCritical + int(itemBonus); // an item below 100 percent adds nothing here
    SetCharge(std::min(kMostOften, std::pow(rateOfOne, float(uses))), uses * criticalOfOne);
}

// Also charges the gun in the backpack, which the hero may take in hand.
void Overcharge::SetCharge(float rate, int critical) const {
    const Ref<PlayerWeaponController> weapons = player->playerWeaponController;
    if (!weapons) return;
    for (const auto* guns : {&weapons->firearms, &weapons->firearmsInBackpack})
        for (const Ref<Firearm>& gun : *guns) {
            if (!gun) continue;
            gun->overchargingModifier = rate;
            gun->overchargingCritcal = critical;
        }
}
COMPONENT(Overcharge)
