#pragma once
#include "common/types/damage_callbacks.h"
#include "engine/objects/component.h"

class Body;

// Sprays drops of blood when its object is hurt or destroyed.
class CreateDebrisOnDestroy : public Component, public IOnDestroy, public IOnDamage {
public:
    Ref<Body> bloodDebris, bloodDebrisBurning, bloodDebrisFrozen; // templates with a BloodDebris
    int bloodDebrisCount = 10;                                    // at its end
    int burningDebrisCount = 3, frozenDebrisCount = 3;            // the last of these, when it burns or is frozen
    int bloodDebrisOnHit = 1;                                     // up to four times as many for a hard hit
    Color bloodColor{0, 0, 0, 0};                                 // none: that of its damage model
    FIELDS(bloodDebris, bloodDebrisBurning, bloodDebrisFrozen, bloodDebrisCount, burningDebrisCount, frozenDebrisCount,
           bloodDebrisOnHit, bloodColor)

    int lastHitDamage = 0;    // written by whoever calls OnDamage
    float timeToNextDrop = 0; // seconds: a hit bleeds only below 0

    void CreateDebris(int count, int velocityMultiplier = 1);
    void OnDestroyCustom() override { CreateDebris(bloodDebrisCount); }
    void OnDamage() override;

    void Start() override;
    void Update() override;
};
