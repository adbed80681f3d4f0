#pragma once
#include "bosses/boss_state_machine_2.h"

// One of two bosses of the same class that fight together. `isDoubleBoss` is true for as long as its partner lives.
class PairedBoss : public BossStateMachine2 {
public:
    void Created() override { isDoubleBoss = true; }
    void CheckIfSecondBossIsActive();
    void OnKill() override;
    void OnDestroyCustom() override;
    void Destroyed() override;

private:
    bool IsPartnerGone() const;

    bool hasFallenApart = false;
};
