#include "bosses/factory/minigun_burst.h"

#include "combat/firearm.h"

namespace {
constexpr float kBetweenBurstShots = 0.1f; // seconds; the gun's `shootDelay` must be shorter
}

void MinigunBurst::OnEnter(State*) {
    shootingSpeed = machine.Slowness();
    machine.AimAtTarget(*minigun_);
    minigun_->minSpeed = minigun_->maxSpeed = int(angerSpeed_ / shootingSpeed + baseSpeed_);
    numBullets = Round(machine.rageFactor + 3 * machine.healthFactor + 3);
    shotsFired_ = 0;
}

void MinigunBurst::Update() {
    const float step = kBetweenBurstShots / BossStateMachine::Pace();
    for (; shotsFired_ < numBullets && After(float(shotsFired_) * step); ++shotsFired_) {
        minigun_->InitShoot();
        OnShot();
    }
    if (After(float(numBullets + 1) * step)) machine.Shift(0);
}
