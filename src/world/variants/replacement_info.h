#pragma once
#include "common/types/damage_source.h"
#include "engine/objects/component.h"

// Which kinds of enemy may stand in a place.
class ReplacementInfo : public Component {
public:
    struct PossibleReplacement {
        DamageSource source = DamageSource::NotSet;
        bool possible = true; // once ruled out, for good
        int replacementOdds = 1;
        FIELDS(source, possible, replacementOdds)
    };
    std::vector<PossibleReplacement> possibleReplacementList;
    std::vector<DamageSource> replacementDamageSources;
    std::vector<int> oddsList;
    FIELDS(possibleReplacementList, replacementDamageSources, oddsList)

    void GenerateOddsList(); // fills the two lists anew with the kinds that this page admits
};

// The first page on which an enemy of this tier appears. Those still being worked on only appear for developers.
int FirstPageOfTier(int tier);
