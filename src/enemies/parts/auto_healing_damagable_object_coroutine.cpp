#include "enemies/parts/auto_healing_damagable_object_coroutine.h"

#include "combat/damageable_object_base.h"
#include "ui/hud/health_bar.h"

void AutoHealingDamagableObjectCoroutine::Update() {
    const bool isWaiting = doneHealing;
    if (!isWaiting && damageableObjectToBeHealed)
        StartLastingRoutine(CrystalRegenerating(healthValue, timeBetweenHeal));
}

// Heals one portion at once, and keeps `doneHealing` on until it is time for the next.
Routine AutoHealingDamagableObjectCoroutine::CrystalRegenerating(int valuePerTick, float time) {
    doneHealing = true;
    DamageableObjectBase& target = *damageableObjectToBeHealed;
    target.Health = std::min(target.Health + valuePerTick, target.initialHealth);
    if (target.healthBar) {
        target.healthBar->UpdateHealth(target.Health, target.initialHealth);
        target.healthBar->HealthRegen(true);
    }
    co_await Seconds(time);
    doneHealing = false;
}
COMPONENT(AutoHealingDamagableObjectCoroutine)
