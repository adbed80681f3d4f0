#pragma once
#include "hazards/sketch_level_trap.h"

// The waves of the last fight: a trap that neither sets itself up nor closes the room. The boss activates it for each
// set of waves, and waits until it has disabled itself.
class MrScrivoWavePointsSpawner : public SketchLevelTrap {
public:
    void Spawn(); // makes the enemies of all sets; its object need not be active

    void Start() override {}
    void Enabled() override;
};
