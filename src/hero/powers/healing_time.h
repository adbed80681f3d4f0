#pragma once
#include "hero/powers/timed_power.h"

// While this power is active, each enemy that its hero kills also drops a big heart. SpawnCollectiblesOnDestroy checks
// for it.
class HealingTime : public TimedPower {
public:
    HealingTime() : TimedPower(Powers::HealingTime, 6, "HealingAura") {}
};
