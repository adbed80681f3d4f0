#include "hero/figure/animated_rotation.h"

#include "engine/animation/animator.h"
#include "engine/time.h"

// Returns which moment of the animation shows the arm at this angle: 0 is its beginning, with the arm up, and 1 its
// end, with the arm down. An extended animation goes a little further up and down.
float AnimatedRotation::ProgressAt(Rotation angle, bool isMirrored, bool isExtended) {
    const float most = isExtended ? 120 : 90; // degrees up and down
    const float fromAhead = isMirrored ? Rotation(angle.Degrees() + 180).Signed() : angle.Signed();
    const float shown = std::clamp(fromAhead, -most, most);
    const float partOfWayUp = (shown + most) / (2 * most);
    return std::clamp(1 - partOfWayUp, 0.f, 0.9999f); // at 1 a looping one begins again
}

// Shows the arm at `targetAngle`. The animator follows in its next update, or at once with `forceAnimatorUpdate`.
void AnimatedRotation::ShowPose() {
    if (Time::Scale() == 0) return;
    const bool isMirrored = Object().WorldScale().x < 0;
    const float progress = ProgressAt(targetAngle, isMirrored, extendedAngle);
    constexpr float kFadeTime = 0;
    animator->CrossFade(rotationStateName, kFadeTime, animationLayer, progress);
    if (!forceAnimatorUpdate) return;
    forceAnimatorUpdate = false;
    animator->Advance(0);
}
COMPONENT(AnimatedRotation)
