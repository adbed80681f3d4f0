// What keeps a hit from hurting, or makes it hurt less.
#include "combat/combo_system.h"
#include "common/current.h"
#include "engine/animation/animator.h"
#include "engine/log.h"
#include "engine/random.h"
#include "engine/render/particle_system.h"
#include "engine/time.h"
#include "hero/bonuses.h"
#include "hero/health/hero_health.h"
#include "npcs/inventory.h"
#include "npcs/inventory_item.h"
#include "ui/hud/in_game_ui.h"

namespace {
constexpr float kBlow = 0.05f;                          // seconds: two hits within them count, a third doesn't
constexpr int kArmorLasts = 8, kArmorLastsPerLevel = 2; // damage that a point of armour absorbs before it is gone
constexpr float kMapPause = 5;                          // seconds between two times of safety behind the map
}

// Returns true if the hit misses, by anything that can make it miss, in the order in which it is used up. What lasts
// for a while begins here. Only the hero's own device tries, because luck and time differ on the other one.
bool HeroHealth::TryToEscape(bool isChaosDamage) {
    const Inventory& items = *inventory;
    if (isInvulnerable) return true;
    if (!isChaosDamage) {
        if (invulnerabilityTime > kBlow || damageTimeAvoidance > 0 || skillInvulnerabilityTime > 0) return true;
        const float avoidance = items[Modifier::TemporaryDamageAvoidanceDuration];
        if (avoidance > 0) damageTimeAvoidance = avoidance;
    }
    const int chance = Random(0, 100);
    if (!isChaosDamage && items[Modifier::DamageEvasionChance] > float(chance)) return true;
    invulnerabilityTime = std::max(invulnerabilityTime, 0.f) + kBlow;
    return false;
}

void HeroHealth::UseComboShield() {
    if (nextShieldChargeParticles && cloudTextTransform) {
        Ref<SceneObject> sparks =
            Instantiate(Ref<SceneObject>(nextShieldChargeParticles->Object()), cloudTextTransform->Position());
        sparks->SetParent(Object());
    }
    comboSystem->SpendShield();
}

// Returns what is left of a hit: at least 1 after armour, but dodging in the right moment may make it 0.
int HeroHealth::ReduceDamage(int damage, bool isChaosDamage) const {
    const Inventory& items = *inventory;
    int loss = std::max(1, damage - (isChaosDamage ? 0 : items.GetArmor()));
    if (isChaosDamage) return loss;
    const std::pair<Modifier, bool> reductions[] = {
        {Modifier::TemporaryDamageReduction, damageTimeReduction > 0},
        {Modifier::DamageReduction, true},
        {Modifier::AirDashDamageReduction, isDashing && !isOnGround},
        {Modifier::StompDamageReduction, isStomping},
    };
    for (auto [modifier, counts] : reductions)
        if (counts && items[modifier] > 0) loss = Round(float(loss) * (1 - items[modifier] / 100));
    return loss;
}

void HeroHealth::ProcessArmorDamage() {
    const int lasts = SkillLevel(Skill::ArmorDurability) * kArmorLastsPerLevel + kArmorLasts;
    const int due = armorDamageCounter / lasts;
    int worn = 0;
    for (; worn < due; ++worn) {
        std::vector<Ref<ItemInfo>> whole;
        for (const Ref<InventoryItem>& item : inventory->inventoryItems) {
            const Ref<ItemInfo> info = item ? item->GetComponent<ItemInfo>() : nullptr;
            if (!info)
                LogError("An item of the inventory has no data");
            else if (info->ArmorLeft() > 0)
                whole.push_back(info);
        }
        if (whole.empty()) {
            armorDamageCounter = 0;
            break;
        }
        ItemInfo& item = *RandomOf(whole);
        if (!item.GetProperty(Modifier::ArmorDamage)) item.properties.push_back({Modifier::ArmorDamage, 0});
        ++item.GetProperty(Modifier::ArmorDamage)->modifierValue;
    }
    if (worn == 0) return;
    armorDamageCounter = std::max(0, armorDamageCounter - worn * lasts);
    if (const Ref<Animator> icon = ArmorIcon())
        icon->SetTrigger("Update");
    else
        LogError("!GameMaster.gm.inGameUi.armorShield[playerIndex]");
    inventory->RecalculateModifiers();
    ShowArmorNumber(worn);
}

Ref<Animator> HeroHealth::ArmorIcon() const {
    const Ref<InGameUI> hud = Hud();
    if (!hud || playerIndex >= ssize(hud->armorShield) || !hud->armorShield[size_t(playerIndex)]) return {};
    return hud->armorShield[size_t(playerIndex)]->GetComponent<Animator>();
}

void HeroHealth::UpdateProtection() {
    for (float* seconds : {&invulnerabilityTime, &skillInvulnerabilityTime, &mapInvulnerabilityCooldown,
                           &damageTimeReduction, &damageTimeAvoidance})
        *seconds -= Time::Delta();
}

void HeroHealth::AddHideMapInvulnerability() {
    if (mapInvulnerabilityCooldown >= 0) return;
    invulnerabilityTime = 1;
    mapInvulnerabilityCooldown = kMapPause;
}
