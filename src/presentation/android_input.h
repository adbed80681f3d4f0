#pragma once
#include "engine/objects/component.h"

// The sticks and buttons on a touch screen.
class AndroidInput : public Component {
public:
    bool editMode = false; // the player is moving them about
};
