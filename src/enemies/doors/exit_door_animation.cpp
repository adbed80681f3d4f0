#include "enemies/doors/exit_door_animation.h"

#include "combat/damageable_object_enemy.h"
#include "engine/animation/animator.h"

// Called when an enemy comes out of a door. It can't be hurt until the animation of that is over, and so it can't be
// frozen either: ice would hold it in the door. An enemy without that animation just appears.
void ExitDoorAnimation::Enabled() {
    animator = GetComponentInChildren<Animator>();
    enemy = GetComponent<DamageableObjectEnemy>();
    const bool hasAnimation = animator && enemy && animator->HasState("Door");
    if (hasAnimation)
        enemy->isInvulnerable = true; // until Update ends it
    else
        SetEnabled(false);
}

void ExitDoorAnimation::Start() {
    animator->CrossFade("Door", 0);
}

void ExitDoorAnimation::Update() {
    enemy->isInvulnerable = animator->IsIn("Door");
    SetEnabled(enemy->isInvulnerable);
}
COMPONENT(ExitDoorAnimation)
