#pragma once
#include "engine/objects/component.h"

// A checkpoint that the heroes have reached.
class Checkpoint : public Component {
public:
    float cameraFov = 90; // degrees
    FIELDS(cameraFov)
};
