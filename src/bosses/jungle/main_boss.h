#pragma once
#include "bosses/main_boss_state_machine.h"
#include "bosses/pauses.h"
#include "combat/firearm.h"

// What the jungle's three main bosses have in common.
namespace MainBoss {
constexpr float kAimLag = 0.06f; // seconds
constexpr float kFiresAt = 0.7f; // of the attack's animation

inline bool HasPaused(const BossStateMachine& boss) {
    return boss.HasWaited(0.3f + 0.3f * boss.Calm());
}

// Aims at where the target has just been, so that a hero who keeps moving is missed.
inline void AimLate(const BossStateMachine& boss, Firearm& gun) {
    gun.shootingDirection = boss.TargetPlace(kAimLag) - Vec2(gun.firePoint->Position());
}

// Chooses a Shot, but after a Shot a Slam half of the time.
template <class Boss, class Shot, class Slam> struct ShotOrSlamPause : RememberingPause<Boss> {
    using RememberingPause<Boss>::RememberingPause;
    void Update() override {
        if (!HasPaused(this->machine)) return;
        const bool slams = this->template Follows<Shot>() && Random(0, 2) == 1;
        this->machine.Choose(slams ? typeid(Slam) : typeid(Shot));
    }
};
}
