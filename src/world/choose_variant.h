#pragma once
#include "engine/objects/component.h"

// Chooses what stands in a part of a room, by how hard the room is.
class ChooseVariant : public Component {
public:
    float chosenDifficulty = -1; // 0 to 1 once it is chosen
};
