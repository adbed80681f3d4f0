#pragma once
#include "hero/powers/timed_power.h"

// While it is active, the enemies that its hero kills drop health and nothing else: their drops ask.
class HealingTime : public TimedPower {
public:
    HealingTime() : TimedPower(Powers::HealingTime, 6, "HealingAura") {}
};
