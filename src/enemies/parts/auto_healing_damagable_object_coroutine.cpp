#include "enemies/parts/auto_healing_damagable_object_coroutine.h"

#include "combat/damageable_object_base.h"
#include "ui/hud/health_bar.h"

namespace {
void Heal(DamageableObjectBase& enemy, int portion) {
    enemy.Health = std::min(enemy.Health + portion, enemy.initialHealth);
    if (!enemy.healthBar) return;
    enemy.healthBar->UpdateHealth(enemy.Health, enemy.initialHealth);
    enemy.healthBar->HealthRegen(true); // shows that it heals
}
}

// Gives its enemy a portion of health whenever the wait after the last one is over.
void AutoHealingDamagableObjectCoroutine::Update() {
    const bool isWaitingForNext = doneHealing;
    if (!isWaitingForNext && damageableObjectToBeHealed)
        StartLastingRoutine(CrystalRegenerating(healthValue, timeBetweenHeal));
}

// Heals the enemy once, and waits for `time` seconds. Update starts this again after that.
Routine AutoHealingDamagableObjectCoroutine::CrystalRegenerating(int valuePerTick, float time) {
    doneHealing = true; // until the wait is over
    Heal(*damageableObjectToBeHealed, valuePerTick);
    co_await Seconds(time);
    doneHealing = false;
}
COMPONENT(AutoHealingDamagableObjectCoroutine)
