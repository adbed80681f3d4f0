#pragma once
#include "common/types/damage_source.h"

// Which kinds of enemy may stand in a place.
struct ReplacementInfo {
    struct PossibleReplacement {
        DamageSource source = DamageSource::NotSet;
        bool possible = true; // once ruled out, for good
        int replacementOdds = 1;
        FIELDS(source, possible, replacementOdds)
    };
};
