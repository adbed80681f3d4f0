#pragma once
#include "engine/objects/component.h"

// A projectile of any kind. The pool keeps it between two flights.
class Ammo : public Component {
public:
    float lifetime = 1;                     // seconds left
    float minLifeTime = 1, maxLifeTime = 1; // what it is drawn from
    bool disableInsteadOfDestroy = false;   // at its end, so that it can fly again
    int thisAmmoPoolIdx = -1;
    float initialVelocityMagnitude = 0;
    static inline float hitSoundPause = 0; // seconds: a hit is heard only below 0
    FIELDS(lifetime, minLifeTime, maxLifeTime, disableInsteadOfDestroy, thisAmmoPoolIdx, initialVelocityMagnitude)
};
