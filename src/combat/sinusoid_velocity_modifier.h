#pragma once
#include "engine/objects/component.h"

// Lets a projectile fly in a wave.
class SinusoidVelocityModifier : public Component {
public:
    float additionalVelocity = 5; // how far it swings to the side; every flight begins with the template's value
    FIELDS(additionalVelocity)

    void Created() override { initialAdditionalVelocity = additionalVelocity; }
    void Enabled() override { additionalVelocity = initialAdditionalVelocity; }

private:
    float initialAdditionalVelocity = 0;
};
