#include "enemies/parts/auto_healing_damagable_object_coroutine.h"

#include "combat/damageable_object_base.h"
#include "ui/hud/health_bar.h"

// A portion is due as soon as the wait after the last one is over.
void AutoHealingDamagableObjectCoroutine::Update() {
    const bool isPortionDue = !doneHealing;
    if (isPortionDue && damageableObjectToBeHealed)
        StartLastingRoutine(CrystalRegenerating(healthValue, timeBetweenHeal));
}

// Heals one portion at once, and waits for `time` seconds. `doneHealing` is on until the next portion is due.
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
