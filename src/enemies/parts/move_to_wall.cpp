#include "enemies/parts/move_to_wall.h"

#include "engine/animation/animator.h"
#include "engine/physics/physics.h"
#include "engine/scenes/scene.h"
#include "engine/time.h"

namespace {
constexpr float kGone = 0.8f; // of the animation in which it hides
}

// Of several that start together, only the first moves left: each sends the next one to the right.
void MoveToWall::Start() {
    anim = GetComponentInChildren<Animator>();
    changedDirection = true; // it has its direction now, so no other one sends it elsewhere
    const Ref<MoveToWall> next = FindUndecided();
    if (next) next->moveRight = next->changedDirection = true;
}

Ref<MoveToWall> MoveToWall::FindUndecided() const {
    for (const Ref<SceneObject>& root : Scenes::Active().Roots()) {
        const Ref<MoveToWall> found = root->GetComponentInChildren<MoveToWall>();
        if (found && !found->changedDirection) return found;
    }
    return nullptr;
}

// Slides on until a wall is near. There the object stops and hides, and is gone after the animation of that.
void MoveToWall::Update() {
    const Vec2 way{moveRight ? 1.f : -1.f, 0};
    if (!stopped) SetPosition(Position() + Vec3(way * (speed * Time::Delta())));
    const bool isAtWall = bool(Physics::Ray(centerPoint->Position(), way, float(minDistanceToWall), kWalls));
    if (isAtWall) {
        stopped = true;
        anim->SetBool("Visible", false); // begins the animation "Hide"
    }
    const bool hasHidden = anim->IsIn("Hide") && anim->StateTime() > kGone;
    if (hasHidden) Destroy(Object());
}
COMPONENT(MoveToWall)
