#pragma once
#include "bosses/boss_state_machine.h"
#include "engine/random.h"

class Firearm;

// What the jungle's spiders, sundews and shamans have in common.
namespace MiniBoss {
constexpr float kFirstShot = 0.1f; // seconds by which every timed attack is delayed

float Chilled(const BossStateMachine& boss, float seconds); // twice as long while the boss is frozen
float Spacing(const BossStateMachine& boss, float seconds); // likewise, and never too short to dodge between shots
void Aim(const BossStateMachine& boss, Firearm& gun);
void SetSpeed(Firearm& gun, float slowest, int range = 0);
void LashOutIfClose(const BossStateMachine& boss); // the animation does the rest

// Opens a fight with three Small attacks, and then has two or three of them between two Big ones.
template <class Boss, class Small, class Big> struct CountingPause : StateOf<Boss> {
    using StateOf<Boss>::StateOf;
    int shootingTimer = 4; // pauses until the big attack
    bool isFirst = false;  // no state came before

    void OnEnter(StateMachineComponent::State* previousState) override {
        isFirst = !previousState;
        shootingTimer = dynamic_cast<Big*>(previousState) ? Random(2, 4) : shootingTimer - 1;
    }
    void AttackAfter(float seconds) {
        if (this->machine.HasWaited(seconds)) this->machine.Choose(shootingTimer < 1 ? typeid(Big) : typeid(Small));
    }
};

// Fires `numBullets` shots, two in each `shootingSpeed`, and rests for the time of some more.
template <class Boss> struct Burst : StateOf<Boss> {
    using StateOf<Boss>::StateOf;
    float shootingSpeed = 0; // seconds
    int numBullets = 0;

    float TimeOf(int shot) const { return (0.5f * float(shot) * shootingSpeed + kFirstShot) / Boss::Pace(); }
    bool IsShotDue() {
        for (int shot = 0; shot < numBullets; ++shot)
            if (this->AfterOnce(TimeOf(shot))) return true;
        return false;
    }
    bool HasRested(int shots) const { return this->After(TimeOf(numBullets + shots)); }
};
}
