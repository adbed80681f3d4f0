#pragma once
#include "engine/objects/component.h"
#include "world/props/removable_trap.h"

// Balls of light that run along a beam.
// TODO: the beam and its balls; it is a kind of laser trap.
class W03BeamTrap : public Component, public RemovableTrap {
public:
    std::vector<Ref<SceneObject>> beamBalls;
};
