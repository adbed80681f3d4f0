#pragma once
#include "engine/objects/component.h"
#include "engine/physics/physics.h"

// Puts its object on the nearest ground, once: a room needn't place it exactly.
class AlignWithGround : public Component {
public:
    Vec2 offsetFromGround;      // from the ground to the object when it stands upright; zero leaves it where it is
    float additionalOffset = 0; // further in that direction
    bool anyWall = false;       // walls and ceilings are ground, too
    float maxRaycastDistance = 10;
    bool roundPosition = false; // to tenths
    FIELDS(offsetFromGround, additionalOffset, anyWall, maxRaycastDistance, roundPosition)

    void Update() override; // may be called directly, to align at once

private:
    void StandOnNearestGround();
    RayHit FindGround(Rotation turn) const;
    void StandOn(Vec2 point, Rotation turn);
};
