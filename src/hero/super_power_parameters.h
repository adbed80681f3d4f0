#pragma once
#include "engine/objects/component.h"
#include "hero/powers.h"

class PlatformerCharacter2D;

// On an item that gives a power: which one, and how strong.
class SuperPowerParameters : public Component {
public:
    Powers power = Powers::None;
    FIELDS(power)

    void AssignNewSuperPower(Powers, const Ref<PlatformerCharacter2D>&) {} // no power has anything to set yet
};
