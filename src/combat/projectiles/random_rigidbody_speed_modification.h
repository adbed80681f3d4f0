#pragma once
#include "engine/objects/component.h"

class SinusoidVelocityModifier;

// Changes a projectile's speed, and the height of its wave, at random every `timeInterval`.
class RandomRigidbodySpeedModification : public Component {
public:
    float maxVelocityAddend = 5, maxVelocityMinuend = 5; // relative to the initial speed
    float timeInterval = 0.3f;                           // seconds
    float minSinusAmpModifier = 0.25f, maxSinusAmpModifier = 4;
    FIELDS(maxVelocityAddend, maxVelocityMinuend, timeInterval, minSinusAmpModifier, maxSinusAmpModifier)

    void UpdateVelocity(); // called by Ammo in every frame of the flight

    void Enabled() override { actualTimeInterval = timeInterval; }

private:
    void ChangeHeight(SinusoidVelocityModifier& wave) const;

    float actualTimeInterval = 0;
};
