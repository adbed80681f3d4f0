// Copies of the heroes for screens.
#include "engine/animation/animator.h"
#include "engine/render/camera.h"
#include "hero/platformer_character_2d.h"

namespace {
constexpr Vec3 kFarAway{-1000, 0};
constexpr float kScale = 0.85f;
}

Ref<SceneObject> PlatformerCharacter2D::CreatePuppet() {
    if (!hasBeenInitialized) Initialize();
    const Ref<SceneObject> puppet = Instantiate(genderRootTransform, Position());
    puppet->name = "PlayerPuppet";
    // The parent comes first, because the position and scale that follow are relative to it.
    puppet->SetParent(SessionData::FindInstance()->Object());
    puppet->SetLocalPosition(kFarAway);
    puppet->SetLocalScale({kScale, kScale, kScale});
    for (const Ref<Animator>& figure : puppet->GetComponentsInChildren<Animator>(true)) {
        figure->unscaledTime = true; // screens pause the game
        figure->Rebind();
    }
    if (Ref<Camera> camera = puppet->GetComponentInChildren<Camera>(true)) camera->SetEnabled(true);
    return puppet;
}

// Freezes a puppet into a still figure. One frame ends first, so that its animators can pose it
// before they are switched off.
Routine PlatformerCharacter2D::MotionlessPuppet(Ref<SceneObject> puppet, bool facingLeft, float xyScale) {
    co_await EndOfFrame();
    // The puppet may have been destroyed during the wait.
    if (!puppet) co_return;
    puppet->SetPosition(kFarAway);
    for (const Ref<Animator>& figure : puppet->GetComponentsInChildren<Animator>(true)) figure->SetEnabled(false);
    // A negative width mirrors the figure: facing left at 0.85 gives (-0.85, 0.85, 1).
    puppet->SetLocalScale({facingLeft ? -xyScale : xyScale, xyScale, 1});
    co_await EndOfFrame();
}
