#pragma once
#include "common/types/damage_info.h"
#include "engine/objects/component.h"

class Firearm;

// The trigger of a hero's beam: hurts all enemies in it at once, again and again, and burns up the shots that cross it.
class DamageEnemyOverTime : public Component {
public:
    int damage = 0;           // for who asks; the gun above it says how much it hurts
    float damageCooldown = 0; // seconds between two ticks
    DamageInfo damageInfo;
    FIELDS(damage, damageCooldown, damageInfo)

    void SetDamage(int dmg) { damage = dmg; }

    void Start() override;
    void Update() override;
    void Disabled() override;
    void TriggerEntered(const Ref<Collider>& other) override;
    void TriggerLeft(const Ref<Collider>& other) override;

private:
    struct DamageableObjectInRange {
        Ref<DamageableObjectEnemy> damageableObjectEnemy;
        bool isInRange = true;
    };

    void Mark(const Collider& part, bool isInRange);
    void Tick();

    std::vector<DamageableObjectInRange> targetDamageableObjects; // all that have been in it
    std::vector<Ref<DamageableObjectEnemy>> targets_;             // of a tick
    Ref<Firearm> firearm;
    float actualDamageCooldown = 0;
    bool shield = false; // it rests on one
};
