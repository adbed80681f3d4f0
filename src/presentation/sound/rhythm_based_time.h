#pragma once
#include "engine/objects/component.h"

// The clock of the rhythm mode, in which heroes shoot and strike only on the beat.
// TODO: following the music's beat; so far the fields never change.
class RhythmBasedTime : public Component {
public:
    int currentBeat = 0;
    float beatProximity = 0; // 1 on the beat, 0 between two
};
