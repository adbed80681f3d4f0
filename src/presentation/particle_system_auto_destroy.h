#pragma once
#include "engine/objects/component.h"

// Ends an effect when its last particle is gone: a pooled one is switched off.
class ParticleSystemAutoDestroy : public Component {
public:
    float actualLifeTime = 0; // seconds since it was handed out
    bool disableInstead = false;
    FIELDS(actualLifeTime, disableInstead)

    void Enabled() override { framesActive = 0; }
    void Update() override;

private:
    int framesActive = 0;
};
