#pragma once
#include "hero/powers/timed_power.h"

// The hero's guns fire faster, and more of their shots are critical.
class Overcharge : public TimedPower {
public:
    float overchargeMultiply = 1.2f; // the rate of fire
    int overchargeCritical = 40;     // percent
    FIELDS(overchargeMultiply, overchargeCritical)

    Overcharge() : TimedPower(Powers::OverCharge, 10, "OverchargeAura") {}
    void UsePower() override { SuperPower::UsePower(); } // a second use joins the first one, and each has its full time
    void ApplyPower() override;
    void Update() override;

private:
    void Undo() override;
    void ChargeGuns() const;
    void SetCharge(float rate, int critical) const;

    std::vector<float> uses_; // seconds left of each
};
