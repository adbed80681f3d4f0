#pragma once
#include "engine/objects/component.h"

class Crosshair;
class PlatformerCharacter2D;

// A hero's head looks toward the aim, but not all the way.
class HeadRotation : public Component {
public:
    bool isInvertGravity = false; // the figure hangs upside down
    Ref<PlatformerCharacter2D> character;
    Ref<Crosshair> crosshair;
    FIELDS(isInvertGravity)

    void LevelStart(); // disables the component outside rooms
    // The result isn't set when the head shall stay as it is.
    static Rotation RotationFor(float aim, bool facingRight, bool hangsUpsideDown);

    void Created() override;
    void LateUpdate() override;

private:
    void LookToward(Vec2 way);
    void FollowTo(Rotation wanted);

    float turn_ = 0; // the rotation shown, which eases toward the target
};
