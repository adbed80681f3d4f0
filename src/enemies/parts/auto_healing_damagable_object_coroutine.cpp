#include "enemies/parts/auto_healing_damagable_object_coroutine.h"

#include "combat/damageable_object_base.h"
#include "ui/hud/health_bar.h"

// Heals again and again. `doneHealing` is on from each portion until the next one is due.
void AutoHealingDamagableObjectCoroutine::Update() {
    const bool isPortionDue = !doneHealing;
    if (isPortionDue && damageableObjectToBeHealed)
        StartLastingRoutine(CrystalRegenerating(healthValue, timeBetweenHeal));
}

// Gives the enemy one portion of health at once, and waits for `time` seconds. Update starts this again after that.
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
