#pragma once
#include "engine/objects/component.h"

// The beams that spring from a wall where an alien's shot has struck it.
// TODO: firing the beams.
class W03LaserExplosion : public Component {
public:
    float wallBasicAngle = 0; // degrees: away from that wall
    FIELDS(wallBasicAngle)
};
