#pragma once
#include "engine/objects/component.h"

// What a tank does.
class W02TankStateMachine : public Component {
public:
    bool isMoving = false; // along a path
    FIELDS(isMoving)
};
