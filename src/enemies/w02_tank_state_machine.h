#pragma once
#include "combat/damage/traits.h"
#include "engine/objects/component.h"

// The behaviour of a tank.
// TODO: driving, aiming and shooting.
class W02TankStateMachine : public Component, public IVehicle {
public:
    bool isMoving = false; // along a path
    FIELDS(isMoving)

    bool DrivesAlongPath() const override { return isMoving; }
};
