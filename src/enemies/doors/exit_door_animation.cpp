#include "enemies/doors/exit_door_animation.h"

#include "combat/damageable_object_enemy.h"
#include "engine/animation/animator.h"

// An enemy can't be hurt while it comes out. As long as it is invulnerable, it can't be frozen either: ice would hold
// it in the door. Update ends that with the animation.
void ExitDoorAnimation::Enabled() {
    animator = GetComponentInChildren<Animator>();
    enemy = GetComponent<DamageableObjectEnemy>();
    if (!animator || !enemy || !animator->HasState("Door")) return SetEnabled(false);
    enemy->isInvulnerable = true;
}

void ExitDoorAnimation::Start() {
    animator->CrossFade("Door", 0);
}

void ExitDoorAnimation::Update() {
    enemy->isInvulnerable = animator->IsIn("Door");
    SetEnabled(enemy->isInvulnerable);
}
COMPONENT(ExitDoorAnimation)
