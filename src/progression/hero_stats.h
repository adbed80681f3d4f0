#pragma once
#include "combat/damage_source.h"
#include "progression/stats_names.h"

class PlatformerCharacter2D;

// The one store of counters. Two of them live at the same time: the profile's and the run's.
class HeroStats {
public:
    std::vector<int> statsValues;         // by StatsNames; empty until the first run of a program start
    std::vector<int> winCount, lossCount; // by DamageSource
    StatsNames stat = StatsNames::None;
    double timePlayed = 0;
    FIELDS(statsValues, winCount, lossCount, stat, timePlayed)
};
