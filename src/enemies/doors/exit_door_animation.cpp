#include "enemies/doors/exit_door_animation.h"

#include "combat/damageable_object_enemy.h"
#include "engine/animation/animator.h"

void ExitDoorAnimation::Start() {
    animator = GetComponentInChildren<Animator>();
    enemy = GetComponent<DamageableObjectEnemy>();
    if (!animator || !enemy || !animator->HasState("Door")) return SetEnabled(false);
    animator->CrossFade("Door", 0);
    enemy->isInvulnerable = true;
}

void ExitDoorAnimation::Update() {
    enemy->isInvulnerable = animator->IsIn("Door");
    SetEnabled(enemy->isInvulnerable);
}
COMPONENT(ExitDoorAnimation)
