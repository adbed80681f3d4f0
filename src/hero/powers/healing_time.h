#pragma once
#include "hero/powers/timed_power.h"

// While it is active, each enemy that its hero kills drops a big heart beside its ink: their drops ask.
class HealingTime : public TimedPower {
public:
    HealingTime() : TimedPower(Powers::HealingTime, 6, "HealingAura") {}
};
