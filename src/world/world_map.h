#pragma once
#include "engine/objects/component.h"

// The map of the page, drawn as its rooms are discovered.
class WorldMap : public Component {
public:
    void LevelStart() {}
};
