#pragma once
#include "bosses/boss_state_machine_2.h"
#include "combat/damageable_object_enemy.h"
#include "ui/health_bar.h"

// One of two bosses of the same class that fight together. `isDoubleBoss` is true for as long as its partner lives.
class PairedBoss : public BossStateMachine2 {
public:
    void Created() override { isDoubleBoss = true; }

    void CheckIfSecondBossIsActive() {
        if (!secondBoss || secondBoss->isDead) isDoubleBoss = false;
    }

    // When both are dying at once, only the one that falls apart last ends the fight.
    void OnDestroyCustom() override {
        CheckIfSecondBossIsActive();
        hasFallenApart = true;
        if (secondBoss && !secondBoss->GetComponentInParent<PairedBoss>(true)->hasFallenApart) return;
        BossStateMachine2::OnDestroyCustom();
    }

    void Destroyed() override {
        if (damageableObject && damageableObject->healthBar) damageableObject->healthBar->isInUse = false;
        BossStateMachine2::Destroyed();
    }

private:
    bool hasFallenApart = false;
};
