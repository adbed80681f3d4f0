#include "bosses/mini_boss.h"

#include "combat/firearm.h"
#include "engine/animation/animator.h"
#include "hero/platformer_character_2d.h"

namespace MiniBoss {
constexpr float kLeastSpacing = 0.25f; // seconds
constexpr float kLashesWithin = 5;     // units

float Spacing(const BossStateMachine& boss, float seconds) {
    return std::max(kLeastSpacing, boss.Chilled(seconds));
}

void SetSpeed(Firearm& gun, float slowest, int range) {
    gun.minSpeed = int(slowest);
    gun.maxSpeed = gun.minSpeed + range;
}

// Lets the boss strike at a target that has come near. One that gets away before that is spared.
void LashOutIfClose(const BossStateMachine& boss) {
    const Vec2 wayToTarget = boss.player->Position() - boss.Position();
    if (wayToTarget.Length() < kLashesWithin)
        boss.animator->SetTrigger("AttackClose");
    else
        boss.animator->ResetTrigger("AttackClose");
}
}
