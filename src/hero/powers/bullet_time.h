#pragma once
#include "hero/powers/timed_power.h"

// Slows the world down, and speeds its hero up by as much.
class BulletTime : public TimedPower {
public:
    float bulletTimeValue = 0.6f;  // how fast the world runs
    float reloadspeedModifier = 1; // for the hero's guns
    FIELDS(bulletTimeValue)

    BulletTime() : TimedPower(Powers::BulletTime, 6, "BulletTimeAura") {}
    void ApplyPower() override;

private:
    void Undo() override;
    void SetPace(float pace);
};
