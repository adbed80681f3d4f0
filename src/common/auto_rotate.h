#pragma once
#include "engine/objects/component.h"

// Turns all the time, in a pause too.
class AutoRotate : public Component {
public:
    float degreesPerSecond = 180;
    FIELDS(degreesPerSecond)

    void Update() override;
};
