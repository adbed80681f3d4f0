#pragma once
#include "engine/objects/component.h"

// Closes the entrances of a room while a fight, a challenge or a trap runs there.
class RoomClosing : public Component {
public:
    bool sketchBlockade = false, epilogueBlockade = false; // which blockades are put up
    FIELDS(sketchBlockade, epilogueBlockade)
};
