#include "bosses/factory/minigun_burst.h"

#include "combat/firearm.h"

namespace {
constexpr float kBetweenBurstShots = 0.1f; // seconds; the gun's `shootDelay` must be shorter
constexpr float kFewestShots = 3, kMoreShotsByWounds = 3;
}

// Aims once, and fires from the next Update on. The angrier the boss is, the more shots there are, and the faster.
void MinigunBurst::OnEnter(State*) {
    machine.AimAtTarget(*minigun_);
    SetSpeedOfShots();
    numBullets = CountShots();
    shotsFired_ = 0;
}

void MinigunBurst::SetSpeedOfShots() {
    shootingSpeed = machine.Slowness(); // the less slow he is, the faster the shots fly
    minigun_->minSpeed = minigun_->maxSpeed = int(angerSpeed_ / shootingSpeed + baseSpeed_);
}

// Returns 3 to 6. He grows angrier with time and with his wounds, and those count more here.
int MinigunBurst::CountShots() const {
    const float moreShots = machine.rageFactor + kMoreShotsByWounds * machine.healthFactor;
    return Round(moreShots + kFewestShots);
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
