#pragma once
#include "engine/objects/component.h"

// Lobs without aiming: its gun throws as it says here.
class RandomDirectionShooter : public Component {
public:
    Vec2 toShootVelocity;
    FIELDS(toShootVelocity)
};
