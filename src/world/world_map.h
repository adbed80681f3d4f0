#pragma once
#include "engine/objects/component.h"

class Canvas;

// The map of the page, drawn as its rooms are discovered.
class WorldMap : public Component {
public:
    Ref<Canvas> canvas;      // switched on while the map is open
    bool canShowMap = false; // it may be opened now

    void LevelStart() {}
    void RevealMap() {} // shows what is where without having been there
};
