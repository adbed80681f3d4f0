#pragma once
#include "engine/objects/component.h"

class DamageableObjectBase;

// Heals an enemy in equal portions for as long as it is enabled, the first one at once.
class AutoHealingDamagableObjectCoroutine : public Component {
public:
    Ref<DamageableObjectBase> damageableObjectToBeHealed;
    int healthValue = 0;
    float timeBetweenHeal = 0; // seconds
    FIELDS(damageableObjectToBeHealed, healthValue, timeBetweenHeal)

    bool doneHealing = false; // true during the wait after a portion

    Routine CrystalRegenerating(int valuePerTick, float time);

    void Update() override;
};
