#pragma once
#include "common/types/damage_callbacks.h"
#include "engine/objects/component.h"

class DamageableObjectBase;

// Makes a projectile a sticky charge. Stuck in an enemy, it explodes when that enemy dies; stuck in a wall, it waits as
// a mine. Its explosion sets off all charges nearby. The component is enabled once it sticks.
class ExplodeReactionChain : public Component, public IOnDestroy {
public:
    float range = 0;
    FIELDS(range)

    bool attached = false; // stuck in `enemy` at `startPosition`
    Ref<DamageableObjectBase> enemy;
    Vec2 startPosition;

    // Called by Ammo.
    void Disarm(); // at the start of a flight
    void LieInWait();
    void StickTo(const Ref<DamageableObjectBase>& target);

    void Defuse(); // ends the charge without a blast

    void OnDestroyCustom() override;
    void Update() override;
    void Disabled() override;

private:
    void SetOff();
    void SetOffOthersNearby() const;
    bool IsPutAway() const;
    void PrepareWayBack(int poolIdx);

    bool hasStuck = false;
};
