#pragma once
#include "engine/objects/component.h"

// Gives a projectile another speed every now and then, and its wave another height.
class RandomRigidbodySpeedModification : public Component {
public:
    float maxVelocityAddend = 5, maxVelocityMinuend = 5; // from the speed with which it began
    float timeInterval = 0.3f;                           // seconds
    float minSinusAmpModifier = 0.25f, maxSinusAmpModifier = 4;
    FIELDS(maxVelocityAddend, maxVelocityMinuend, timeInterval, minSinusAmpModifier, maxSinusAmpModifier)

    void UpdateVelocity(); // by the projectile, in every frame of its flight

    void Enabled() override { actualTimeInterval = timeInterval; }

private:
    float actualTimeInterval = 0;
};
