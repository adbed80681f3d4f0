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

std::vector<Ref<ItemInfo>> FindItemsWithArmor(const Inventory& inventory) {
    std::vector<Ref<ItemInfo>> found;
    for (const Ref<InventoryItem>& item : inventory.inventoryItems) {
        const Ref<ItemInfo> info = item ? item->GetComponent<ItemInfo>() : nullptr;
        if (!info)
            LogError("An item of the inventory has no data");
        else if (info->ArmorLeft() > 0)
            found.push_back(info);
    }
    return found;
}

void TakeArmorPoint(ItemInfo& item) {
    if (!item.GetProperty(Modifier::ArmorDamage)) item.properties.push_back({Modifier::ArmorDamage, 0});
    ++item.GetProperty(Modifier::ArmorDamage)->modifierValue;
}

// Takes each point from any of the items that have one left. Returns how many there were to take.
int TakeArmorPoints(const Inventory& inventory, int wanted) {
    for (int taken = 0; taken < wanted; ++taken) {
        const std::vector<Ref<ItemInfo>> items = FindItemsWithArmor(inventory);
        if (items.empty()) return taken;
        TakeArmorPoint(*RandomOf(items));
    }
    return wanted;
}

int ReducedBy(float percent, int damage) {
    return percent > 0 ? Round(float(damage) * (1 - percent / 100)) : damage;
}
}

// Called for each attack, on the hero's own device only, because luck and time differ on the other one. Returns whether
// it misses him, and makes it harder for the next ones. Chaos passes luck, and whatever only protects for a while.
bool HeroHealth::TryToEscape(bool isChaosDamage) {
    if (isInvulnerable) return true;
    if (!isChaosDamage && IsSafeForNow()) return true;
    if (!isChaosDamage) BeginAvoidance(); // also if he is lucky now
    const bool isLucky = (*inventory)[Modifier::DamageEvasionChance] > float(Random(0, 100));
    const bool escapes = isLucky && !isChaosDamage;
    if (!escapes) CountBlow(); // so that of many hits at the same time only two hurt
    return escapes;
}

bool HeroHealth::IsSafeForNow() const {
    return invulnerabilityTime > kBlow || damageTimeAvoidance > 0 || skillInvulnerabilityTime > 0;
}

// Each hit that lands adds a moment of safety. One of them is too short for IsSafeForNow, two together are long enough.
void HeroHealth::CountBlow() {
    invulnerabilityTime = std::max(invulnerabilityTime, 0.f) + kBlow;
}

// Some items keep the hero safe for a while after an attack.
void HeroHealth::BeginAvoidance() {
    const float seconds = (*inventory)[Modifier::TemporaryDamageAvoidanceDuration];
    if (seconds > 0) damageTimeAvoidance = seconds;
}

// Spends a combo shield, which takes the whole hit.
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
    if (isChaosDamage) return std::max(1, damage);
    const Inventory& items = *inventory;
    int loss = std::max(1, damage - items.GetArmor());
    if (damageTimeReduction > 0) loss = ReducedBy(items[Modifier::TemporaryDamageReduction], loss);
    loss = ReducedBy(items[Modifier::DamageReduction], loss);
    if (isDashing && !isOnGround) loss = ReducedBy(items[Modifier::AirDashDamageReduction], loss);
    if (isStomping) loss = ReducedBy(items[Modifier::StompDamageReduction], loss);
    return loss;
}

// Armour wears off: each time that it has absorbed enough, one of the hero's items loses a point.
void HeroHealth::ProcessArmorDamage() {
    const int damageAPoint = SkillLevel(Skill::ArmorDurability) * kArmorLastsPerLevel + kArmorLasts;
    const int due = armorDamageCounter / damageAPoint;
    if (due < 1) return;
    const int worn = TakeArmorPoints(*inventory, due);
    const bool isAllGone = worn < due;
    armorDamageCounter = isAllGone ? 0 : armorDamageCounter % damageAPoint;
    if (worn == 0) return;
    ShowWornArmor();
    inventory->RecalculateModifiers();
    ShowArmorNumber(worn);
}

void HeroHealth::ShowWornArmor() const {
    if (const Ref<Animator> icon = ArmorIcon())
        icon->SetTrigger("Update");
    else
        LogError("!GameMaster.gm.inGameUi.armorShield[playerIndex]");
}

// Returns this hero's shield on the HUD, where there is one.
Ref<Animator> HeroHealth::ArmorIcon() const {
    const Ref<InGameUI> hud = Hud();
    if (!hud || playerIndex >= ssize(hud->armorShield) || !hud->armorShield[size_t(playerIndex)]) return {};
    return hud->armorShield[size_t(playerIndex)]->GetComponent<Animator>();
}

// Lets run out what protects for a while.
void HeroHealth::UpdateProtection() {
    invulnerabilityTime -= Time::Delta();
    skillInvulnerabilityTime -= Time::Delta();
    mapInvulnerabilityCooldown -= Time::Delta();
    damageTimeReduction -= Time::Delta();
    damageTimeAvoidance -= Time::Delta();
}

// A moment of safety for who has closed the map, which covered his view; but not again and again.
void HeroHealth::AddHideMapInvulnerability() {
    if (mapInvulnerabilityCooldown >= 0) return;
    invulnerabilityTime = 1;
    mapInvulnerabilityCooldown = kMapPause;
}
