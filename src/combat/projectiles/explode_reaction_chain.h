#pragma once
#include "common/types/damage_callbacks.h"
#include "engine/objects/component.h"

class DamageableObjectBase;

// Makes a projectile a sticky charge. In an enemy it goes off with that enemy, in a wall it waits as a mine, and its
// end sets off all other charges nearby. It is switched on from when it sticks.
class ExplodeReactionChain : public Component, public IOnDestroy {
public:
    float range = 0;
    FIELDS(range)

    bool attached = false; // to this enemy, at this place in it
    Ref<DamageableObjectBase> enemy;
    Vec2 startPosition;

    // For the projectile.
    void Disarm(); // a flight begins
    void LieInWait();
    void StickTo(const Ref<DamageableObjectBase>& target);

    void OnDestroyCustom() override;
    void Update() override;
    void Disabled() override;

private:
    void SetOff();

    bool hasStuck = false;
};
