#include "bosses/factory/minigun_burst.h"

#include "combat/firearm.h"

namespace {
constexpr float kBetweenBurstShots = 0.1f; // seconds; the gun's `shootDelay` must be shorter
constexpr float kFewestShots = 3, kMoreShotsByWounds = 3;
}

// Aims once. The angrier the boss is, the more shots follow.
void MinigunBurst::OnEnter(State*) {
    machine.AimAtTarget(*minigun_);
    shootingSpeed = machine.Slowness(); // the angrier he is, the lower it is, and the faster the shots fly
    minigun_->minSpeed = minigun_->maxSpeed = int(angerSpeed_ / shootingSpeed + baseSpeed_);
    const float shotsByAnger = machine.rageFactor + kMoreShotsByWounds * machine.healthFactor;
    numBullets = Round(shotsByAnger + kFewestShots);
    shotsFired_ = 0;
}

// Fires the shots whose time has come. A moment after the last one, the boss pauses.
void MinigunBurst::Update() {
    constexpr int kPauseState = 0; // the first one that each boss adds
    const float step = kBetweenBurstShots / BossStateMachine::Pace();
    while (shotsFired_ < numBullets && After(float(shotsFired_) * step)) {
        minigun_->InitShoot();
        OnShot();
        ++shotsFired_;
    }
    if (After(float(numBullets + 1) * step)) machine.Shift(kPauseState);
}
