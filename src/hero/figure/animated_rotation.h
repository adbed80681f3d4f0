#pragma once
#include "engine/objects/component.h"

class Animator;

// Poses an arm for an angle by picking one moment of an animation that runs from pointing up to pointing down. Unlike a
// plain rotation, this can bend several joints.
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
    // Returns the animation's progress for that angle, from 0 to just below 1.
    static float ProgressAt(Rotation angle, bool isMirrored, bool isExtended);

    void Created() override { targetAngle = Rotation(60); }
    void LateUpdate() override { ShowPose(); }
};
