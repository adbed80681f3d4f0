#pragma once
#include "common/types/damage_info.h"
#include "engine/objects/component.h"

class Firearm;

// The trigger of a hero's beam. It damages all enemies inside it at regular ticks and destroys the shots that cross it.
class DamageEnemyOverTime : public Component {
public:
    int damage = 0;           // informational; the gun above decides the real damage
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
        int partsInRange = 0; // some enemies have two
        bool isInRange() const { return partsInRange > 0; }
    };

    DamageableObjectInRange* FindOrAddRecord(const Collider& part);
    void CountOut(const Collider& part);
    void HurtEnemiesInBeam();

    std::vector<DamageableObjectInRange> targetDamageableObjects; // every enemy that has entered the beam
    std::vector<Ref<DamageableObjectEnemy>> targets;              // the enemies damaged in this tick
    Ref<Firearm> firearm;
    float actualDamageCooldown = 0;
    bool shield = false; // the beam ends on a shield
};
