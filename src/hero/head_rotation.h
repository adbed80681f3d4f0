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

    void LevelStart(); // off outside of rooms
    // Degrees, for an aim in (-180, 180]. Upside down some angles change nothing: then it is not set.
    static Rotation Turn(float aim, bool facingRight, bool isInvertGravity);

    void Created() override;
    void LateUpdate() override;

private:
    float turn_ = 0; // as shown: it follows softly
};
