#pragma once
#include "bosses/boss_state_machine.h"

class Firearm;

// An attack of three to six shots at where the target stood when it began. It ends in the machine's first state.
class MinigunBurst : public StateOf<BossStateMachine> {
public:
    // The shots fly at `baseSpeed` plus `angerSpeed` divided by the boss's slowness.
    MinigunBurst(BossStateMachine& boss, Ref<Firearm> minigun, float baseSpeed, float angerSpeed)
        : StateOf(boss), minigun_(minigun), baseSpeed_(baseSpeed), angerSpeed_(angerSpeed) {}

    float shootingSpeed = 0; // the boss's slowness when the burst began
    int numBullets = 0;

    void OnEnter(State* previousState) override;
    void Update() override;

protected:
    virtual void OnShot() = 0;

private:
    void SetSpeedOfShots();
    int CountShots() const;

    Ref<Firearm> minigun_;
    float baseSpeed_, angerSpeed_; // units a second
    int shotsFired_ = 0;
};
