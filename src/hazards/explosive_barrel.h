#pragma once
#include "engine/objects/component.h"

// A barrel that hits send rolling.
class ExplosiveBarrel : public Component {
public:
    float pushForceModifier = 1; // the impulse of each
    FIELDS(pushForceModifier)
};
