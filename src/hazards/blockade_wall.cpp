#include "hazards/blockade_wall.h"

#include "common/effects.h"
#include "engine/animation/animator.h"
#include "engine/physics/collider.h"
#include "engine/render/particle_system.h"
#include "world/level_entrance.h"

// Its animator has begun anew while the room slept.
void BlockadeWall::Enabled() {
    if (isGoingToBeDestroyed) DestroyBlockade();
}

void BlockadeWall::Start() {
    anim = GetComponentInChildren<Animator>();
    Effects::Prepare(hideParticles, 1);
}

void BlockadeWall::DestroyBlockade() {
    isGoingToBeDestroyed = true;
    for (const Ref<Collider>& collider : GetComponentsInChildren<Collider>()) collider->SetEnabled(false);
    anim = GetComponentInChildren<Animator>(true);
    if (anim) anim->SetTrigger("Hide");
    Effects::Show(hideParticles, Position());
}

void BlockadeWall::Update() {
    if (anim->IsIn("Hide") && anim->StateTime() > 1 && !anim->InTransition()) Destroy(Object());
    if (levelEntrance && !isGoingToBeDestroyed) levelEntrance->KeepHeroesInside();
}
COMPONENT(BlockadeWall)
