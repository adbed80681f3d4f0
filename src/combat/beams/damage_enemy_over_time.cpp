#include "combat/beams/damage_enemy_over_time.h"

#include "combat/combo_system.h"
#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "combat/gameplay_tools.h"
#include "combat/projectiles/ammo.h"
#include "engine/time.h"

void DamageEnemyOverTime::Start() {
    actualDamageCooldown = damageCooldown;
    firearm = GetComponentInParent<Firearm>();
}

void DamageEnemyOverTime::Disabled() {
    targetDamageableObjects.clear();
    shield = false;
    actualDamageCooldown = damageCooldown;
}

void DamageEnemyOverTime::TriggerEntered(const Ref<Collider>& other) {
    const std::string& tag = other->Object().tag;
    if (tag == "Enemy") Mark(*other, 1);
    if (tag == "Shield" || tag == "Armor") {
        shield = true;
        ComboSystem::RefreshCombos();
    }
    if (tag == "EnemyAmmo") Ammo::ShootDown(*other);
}

void DamageEnemyOverTime::TriggerLeft(const Ref<Collider>& other) {
    shield = false;
    if (other && other->Object().tag == "Enemy" && Mark(*other, -1) == 0) actualDamageCooldown = damageCooldown;
}

// Returns how many of its enemy's parts are in the beam now.
int DamageEnemyOverTime::Mark(const Collider& part, int change) {
    const Ref<DamageableObjectEnemy> enemy = part.GetComponentInParent<DamageableObjectEnemy>(kInactiveToo);
    if (!enemy) return 0;
    auto known = std::ranges::find(targetDamageableObjects, enemy, &DamageableObjectInRange::damageableObjectEnemy);
    if (known == targetDamageableObjects.end()) known = targetDamageableObjects.insert(known, {enemy});
    return known->partsInRange = std::max(0, known->partsInRange + change);
}

void DamageEnemyOverTime::Update() {
    if (shield) ComboSystem::RefreshCombos();
    if (targetDamageableObjects.empty()) return;
    if (actualDamageCooldown < 0) {
        // A late tick shortens the wait for the next one, so that damage is the same at all frame rates.
        actualDamageCooldown = std::max(actualDamageCooldown, -damageCooldown) + damageCooldown;
        Tick();
    }
    actualDamageCooldown -= Time::Delta();
}

void DamageEnemyOverTime::Tick() {
    std::erase_if(targetDamageableObjects, [](const DamageableObjectInRange& known) {
        return !known.damageableObjectEnemy || !known.damageableObjectEnemy->Object().IsActive();
    });
    targets.clear();
    for (const DamageableObjectInRange& known : targetDamageableObjects)
        if (known.isInRange()) targets.push_back(known.damageableObjectEnemy);
    if (targets.empty()) return;
    DamageInfo hit = damageInfo;
    GameplayTools::DamageEnemies(firearm->player, hit, Object(), firearm, targets);
}
COMPONENT(DamageEnemyOverTime)
