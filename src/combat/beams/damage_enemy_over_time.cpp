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

// Forgets whom the beam has touched. Whoever is still there when it is lit again enters anew.
void DamageEnemyOverTime::Disabled() {
    targetDamageableObjects.clear();
    shield = false;
    actualDamageCooldown = damageCooldown;
}

// Called when something comes into the beam. Enemies are listed, and Update hurts them.
void DamageEnemyOverTime::TriggerEntered(const Ref<Collider>& other) {
    const std::string& tag = other->Object().tag;
    if (tag == "Enemy") {
        DamageableObjectInRange* enemy = FindOrAddRecord(*other);
        if (enemy) ++enemy->partsInRange;
    }
    if (tag == "Shield" || tag == "Armor") {
        shield = true;
        ComboSystem::RefreshCombos();
    }
    if (tag == "EnemyAmmo") Ammo::ShootDown(*other);
}

// Called when anything leaves the beam. `shield` only keeps combos going: nobody counts how many are still touched.
void DamageEnemyOverTime::TriggerLeft(const Ref<Collider>& other) {
    shield = false;
    const bool isPartOfEnemy = other && other->Object().tag == "Enemy";
    if (isPartOfEnemy) CountOut(*other);
}

// A part of an enemy has left the beam. When it was his last one, all who are still inside are spared for a whole wait.
void DamageEnemyOverTime::CountOut(const Collider& part) {
    DamageableObjectInRange* enemy = FindOrAddRecord(part);
    if (enemy) enemy->partsInRange = std::max(0, enemy->partsInRange - 1);
    const bool isStillInBeam = enemy && enemy->isInRange();
    if (!isStillInBeam) actualDamageCooldown = damageCooldown;
}

// Returns the record of the enemy that a part belongs to, and makes one for a new enemy. A part of nobody has none. The
// record stays where it is only until the next one is made.
DamageEnemyOverTime::DamageableObjectInRange* DamageEnemyOverTime::FindOrAddRecord(const Collider& part) {
    const Ref<DamageableObjectEnemy> enemy = part.GetComponentInParent<DamageableObjectEnemy>(kInactiveToo);
    if (!enemy) return nullptr;
    for (DamageableObjectInRange& known : targetDamageableObjects)
        if (known.damageableObjectEnemy == enemy) return &known;
    targetDamageableObjects.push_back({enemy});
    return &targetDamageableObjects.back();
}

// Hurts all enemies in the beam at regular ticks. `actualDamageCooldown` is the wait for the next one.
void DamageEnemyOverTime::Update() {
    if (shield) ComboSystem::RefreshCombos();
    const bool hasMetNobody = targetDamageableObjects.empty();
    if (hasMetNobody) return;
    const bool isTickDue = actualDamageCooldown < 0;
    if (isTickDue) {
        // A tick that comes late shortens the next wait, so that damage is the same at all frame rates.
        actualDamageCooldown = std::max(0.f, damageCooldown + actualDamageCooldown);
        HurtEnemiesInBeam();
    }
    actualDamageCooldown -= Time::Delta();
}

// Forgets enemies that are gone, and hurts all others whom the beam touches.
void DamageEnemyOverTime::HurtEnemiesInBeam() {
    std::erase_if(targetDamageableObjects, [](const DamageableObjectInRange& known) {
        const Ref<DamageableObjectEnemy>& enemy = known.damageableObjectEnemy;
        return !enemy || !enemy->Object().IsActive();
    });
    targets.clear();
    for (const DamageableObjectInRange& known : targetDamageableObjects)
        if (known.isInRange()) targets.push_back(known.damageableObjectEnemy);
    if (targets.empty()) return;
    DamageInfo hit = damageInfo; // a copy, because DamageEnemies writes on it
    GameplayTools::DamageEnemies(firearm->player, hit, Object(), firearm, targets);
}
COMPONENT(DamageEnemyOverTime)
