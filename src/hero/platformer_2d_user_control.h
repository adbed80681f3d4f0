#pragma once
#include "engine/objects/component.h"

// Reads what the player of one hero wants.
class Platformer2DUserControl : public Component {
public:
    void LevelStart(); // off outside of rooms
};
