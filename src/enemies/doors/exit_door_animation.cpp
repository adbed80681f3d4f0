#include "enemies/doors/exit_door_animation.h"

#include "combat/damageable_object_enemy.h"
#include "engine/animation/animator.h"

void ExitDoorAnimation::Enabled() {
    animator = GetComponentInChildren<Animator>();
    enemy = GetComponent<DamageableObjectEnemy>();
    if (!animator || !enemy || !animator->HasState("Door")) return SetEnabled(false);
    enemy->isInvulnerable = true; // at once: frost would hold it in that state
}

void ExitDoorAnimation::Start() {
    animator->CrossFade("Door", 0);
}

void ExitDoorAnimation::Update() {
    enemy->isInvulnerable = animator->IsIn("Door");
    SetEnabled(enemy->isInvulnerable);
}
COMPONENT(ExitDoorAnimation)
