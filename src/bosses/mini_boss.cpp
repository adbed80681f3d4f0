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

void LashOutIfClose(const BossStateMachine& boss) {
    if (Vec2(boss.player->Position() - boss.Position()).Length() < kLashesWithin)
        boss.animator->SetTrigger("AttackClose");
    else
        boss.animator->ResetTrigger("AttackClose");
}
}
