#pragma once
#include "engine/objects/component.h"

// Base of what a hero can do beside shooting and jumping, by one of two buttons.
class SuperPower : public Component {
public:
    CLASS_ENUM(PowerType, Instant, OnRelease, StopOnPressAgain) // which press or release of the button does what
    PowerType powerType = PowerType::Instant;
    int availableUsages = 1;
    bool isActive = false;
    FIELDS(powerType, availableUsages, isActive)

    virtual void StartPower() {} // the button went down
    virtual void EndPower() {}
    void UpdateAnim() {} // on the HUD
};
