#pragma once
#include "engine/objects/component.h"

// A barrel that rolls when it is hit.
// TODO: kicking and throwing the barrel.
class ExplosiveBarrel : public Component {
public:
    float pushForceModifier = 1; // scales the impulse of a hit
    FIELDS(pushForceModifier)
};
