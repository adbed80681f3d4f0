#include "enemies/parts/auto_healing_damagable_object_coroutine.h"

#include "combat/damageable_object_base.h"
#include "ui/hud/health_bar.h"

// Gives its enemy a portion of health whenever the wait after the last one is over.
void AutoHealingDamagableObjectCoroutine::Update() {
    const bool isWaiting = doneHealing; // is on from a portion to the end of the wait after it
    if (!isWaiting && damageableObjectToBeHealed)
        StartLastingRoutine(CrystalRegenerating(healthValue, timeBetweenHeal));
}

// Gives the enemy one portion of health at once, whether it is a crystal or not, and waits for `time` seconds. Update
// starts this again after that.
Routine AutoHealingDamagableObjectCoroutine::CrystalRegenerating(int valuePerTick, float time) {
    doneHealing = true;
    DamageableObjectBase& target = *damageableObjectToBeHealed;
    target.Health = std::min(target.Health + valuePerTick, target.initialHealth);
    if (target.healthBar) {
        target.healthBar->UpdateHealth(target.Health, target.initialHealth);
        target.healthBar->HealthRegen(true); // shows that it heals
    }
    co_await Seconds(time);
    doneHealing = false;
}
COMPONENT(AutoHealingDamagableObjectCoroutine)
