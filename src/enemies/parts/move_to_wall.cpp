#include "enemies/parts/move_to_wall.h"

#include "engine/animation/animator.h"
#include "engine/physics/physics.h"
#include "engine/scenes/scene.h"
#include "engine/time.h"

namespace {
constexpr float kGone = 0.8f; // of the animation in which it hides
}

// Of several that start together, the first moves left and all others right, because each one sends the next to the
// right. `changedDirection` marks those whose way is decided.
void MoveToWall::Start() {
    anim = GetComponentInChildren<Animator>();
    changedDirection = true;
    if (const Ref<MoveToWall> next = FindUndecided()) {
        next->moveRight = true;
        next->changedDirection = true;
    }
}

Ref<MoveToWall> MoveToWall::FindUndecided() const {
    for (const Ref<SceneObject>& root : Scenes::Active().Roots()) {
        const Ref<MoveToWall> found = root->GetComponentInChildren<MoveToWall>();
        if (found && !found->changedDirection) return found;
    }
    return nullptr;
}

void MoveToWall::Update() {
    const Vec2 way{moveRight ? 1.f : -1.f, 0};
    if (!stopped) SetPosition(Position() + Vec3(way * (speed * Time::Delta())));
    if (Physics::Ray(centerPoint->Position(), way, float(minDistanceToWall), kWalls)) {
        stopped = true;
        anim->SetBool("Visible", false);
    }
    if (anim->IsIn("Hide") && anim->StateTime() > kGone) Destroy(Object());
}
COMPONENT(MoveToWall)
