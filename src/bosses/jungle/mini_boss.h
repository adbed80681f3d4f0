#pragma once
#include "bosses/pauses.h"

class Firearm;

// What the jungle's spiders, sundews and shamans have in common.
namespace MiniBoss {
constexpr float kFirstShot = 0.1f; // seconds by which every timed attack is delayed

float Chilled(const BossStateMachine& boss, float seconds); // twice as long while the boss is frozen
float Spacing(const BossStateMachine& boss, float seconds); // likewise, and never too short to dodge between shots
void Aim(const BossStateMachine& boss, Firearm& gun);
void SetSpeed(Firearm& gun, float slowest, int range = 0);
void LashOutIfClose(const BossStateMachine& boss); // the animation does the rest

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
