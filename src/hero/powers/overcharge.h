#pragma once
#include "hero/powers/timed_power.h"

// The guns in hand fire faster, and more of their shots are critical.
class Overcharge : public TimedPower {
public:
    float overchargeMultiply = 1.2f; // the rate of fire
    int overchargeCritical = 40;     // percent
    FIELDS(overchargeMultiply, overchargeCritical)

    Overcharge() : TimedPower(Powers::OverCharge, 10, "OverchargeAura") {}
    void UsePower() override { SuperPower::UsePower(); } // a second use makes the first one stronger, not longer
    void ApplyPower() override;

private:
    void Undo() override;
};
