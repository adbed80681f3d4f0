#pragma once
#include "engine/objects/component.h"

// An enemy that lobs shots without aiming. Its gun fires with `toShootVelocity`.
// TODO: choosing the velocity and firing; only the field that the gun reads exists.
class RandomDirectionShooter : public Component {
public:
    Vec2 toShootVelocity;
    FIELDS(toShootVelocity)
};
