#pragma once
#include "bosses/pauses.h"
#include "engine/animation/animator.h"

// What mini-bosses have in common.
namespace MiniBoss {
constexpr float kFirstShot = 0.1f; // seconds by which every timed attack is delayed

// Returns the chilled time between shots, but never one that is too short to dodge between them.
float Spacing(const BossStateMachine& boss, float seconds);
void SetSpeed(Firearm& gun, float slowest, int range = 0); // units a second
void LashOutIfClose(const BossStateMachine& boss);         // only triggers the animation, which does the damage

// Fires `numBullets` shots, one after each half of `shootingSpeed`. HasRested(3) then waits as if there were 3 more.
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

// Throws something once, half way through `shootingSpeed`.
template <class Boss> struct Throw : StateOf<Boss> {
    using StateOf<Boss>::StateOf;
    float shootingSpeed = 0; // seconds

    bool IsThrowDue() { return this->AfterOnce((shootingSpeed / 2 + kFirstShot) / Boss::Pace()); }
    // Call it in every frame: it also triggers the animation, shortly before the throw.
    bool IsThrowDue(AnimatorName trigger) {
        if (this->AfterOnce(shootingSpeed / 2 / Boss::Pace())) this->machine.animator->SetTrigger(trigger);
        return IsThrowDue();
    }
    bool HasRested(float seconds = kFirstShot) const { return this->After((shootingSpeed + seconds) / Boss::Pace()); }
};
}
