#pragma once
#include "engine/objects/component.h"

class Animator;

// Shows an angle as one moment of an animation, which begins pointing up and ends pointing down: arms bend in more than
// one place.
class AnimatedRotation : public Component {
public:
    Ref<Animator> animator;
    Rotation targetAngle; // in the figure's own space, where negative scales mirror
    std::string rotationStateName;
    bool extendedAngle = false; // the animation goes a little past both ends
    bool forceAnimatorUpdate = false;
    int animationLayer = 0;
    FIELDS(animator, rotationStateName, extendedAngle)

    void ShowPose();
    // The part of the animation, from 0 to just below 1.
    static float PoseOf(Rotation angle, bool isMirrored, bool isExtended);

    void Created() override { targetAngle = Rotation(60); }
    void LateUpdate() override { ShowPose(); }
};
