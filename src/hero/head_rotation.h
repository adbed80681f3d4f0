#pragma once
#include "engine/objects/component.h"

// Turns a hero's head toward the aim.
class HeadRotation : public Component {
public:
    void LevelStart(); // off outside of rooms
};
