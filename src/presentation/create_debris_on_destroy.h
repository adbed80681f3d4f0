#pragma once
#include "engine/objects/component.h"

// Throws blood and debris when its object is hurt or destroyed.
class CreateDebrisOnDestroy : public Component {
public:
    int lastHitDamage = 0, bloodDebrisCount = 0;
    FIELDS(bloodDebrisCount)

    void OnDamage() {}
    void CreateDebris(int, int) {} // so many drops, and how much faster than usual they fly
};
