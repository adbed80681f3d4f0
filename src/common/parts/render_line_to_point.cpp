#include "common/parts/render_line_to_point.h"

#include "engine/animation/animator.h"
#include "engine/render/line_renderer.h"
#include "engine/time.h"

namespace {
constexpr float kThinning = 5; // of the width factor, a second
}

void RenderLineToPoint::Update() {
    const Ref<LineRenderer> line = GetComponent<LineRenderer>();
    line->points.resize(2);
    line->points[0] = Position();
    if (targetTransform) line->points[1] = targetTransform->Position(); // else it ends where the target was last

    if (!targetTransform && !isBeingDestroy) DestroyMe();
    if (isBeingDestroy) ThinOut();
}

void RenderLineToPoint::ThinOut() {
    const Ref<LineRenderer> line = GetComponent<LineRenderer>();
    line->widthMultiplier -= kThinning * Time::Delta();
    if (line->widthMultiplier < 0) Destroy(Object());
}

// Lets the line go: from now on it belongs to nobody and gets thinner in each frame, until it vanishes.
void RenderLineToPoint::DestroyMe() {
    if (Ref<Animator> animator = GetComponent<Animator>()) animator->SetEnabled(false);
    isBeingDestroy = true;
    Object().SetParent({});
}
COMPONENT(RenderLineToPoint)
