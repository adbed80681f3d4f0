#include "hero/figure/animated_rotation.h"

#include "engine/animation/animator.h"
#include "engine/time.h"

float AnimatedRotation::PoseOf(Rotation angle, bool isMirrored, bool isExtended) {
    const float most = isExtended ? 120 : 90; // degrees up and down
    const float ahead = isMirrored ? Rotation(angle.Degrees() + 180).Signed() : angle.Signed();
    return std::clamp(1 - (std::clamp(ahead, -most, most) + most) / (2 * most), 0.f, 0.9999f);
}

void AnimatedRotation::ShowPose() {
    if (Time::Scale() == 0) return;
    const float part = PoseOf(targetAngle, Object().WorldScale().x < 0, extendedAngle);
    animator->CrossFade(rotationStateName, 0, animationLayer, part);
    if (std::exchange(forceAnimatorUpdate, false)) animator->Advance(0);
}
COMPONENT(AnimatedRotation)
