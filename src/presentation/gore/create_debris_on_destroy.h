#pragma once
#include "common/types/damage_callbacks.h"
#include "engine/objects/component.h"

class Body;
class DamageableObjectBase;

// Sprays drops of blood when its object is hurt or destroyed.
class CreateDebrisOnDestroy : public Component, public IOnDestroy, public IOnDamage {
public:
    Ref<Body> bloodDebris, bloodDebrisBurning, bloodDebrisFrozen; // templates with a BloodDebris
    int bloodDebrisCount = 10;                                    // when it is destroyed
    int burningDebrisCount = 3, frozenDebrisCount = 3;            // how many of the drops are burning or frozen ones
    int bloodDebrisOnHit = 1;                                     // up to four times as many for a hard hit
    Color bloodColor{0, 0, 0, 0};                                 // transparent means the damage model's colour
    FIELDS(bloodDebris, bloodDebrisBurning, bloodDebrisFrozen, bloodDebrisCount, burningDebrisCount, frozenDebrisCount,
           bloodDebrisOnHit, bloodColor)

    int lastHitDamage = 0;    // set by the caller before OnDamage
    float timeToNextDrop = 0; // seconds: a hit bleeds only below 0

    void PreparePools() const; // Start does it, unless it was done while the room loaded
    void CreateDebris(int count, int velocityMultiplier = 1);
    void OnDestroyCustom() override { CreateDebris(bloodDebrisCount); }
    void OnDamage() override;

    void Start() override { PreparePools(); }
    void Update() override;

private:
    Color ColorOfBlood() const;
    Ref<Body> ChooseDrop(const Ref<DamageableObjectBase>& model, int dropsBefore) const;
};
