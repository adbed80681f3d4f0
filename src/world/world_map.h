#pragma once
#include "engine/objects/component.h"

class Canvas;
class Image;
class SecretEntrance;

// The map of the page, drawn as its rooms are discovered.
class WorldMap : public Component {
public:
    Ref<Canvas> canvas;             // switched on while the map is open
    bool canShowMap = false;        // it may be opened now
    bool willGoToNextLevel = false; // the heroes stand in an opening, and go through in the next frame
    Ref<Image> backgroundImage;

    void LevelStart() {}
    void RevealMap() {} // shows what is where without having been there
    // TODO: the markers.
    void UpdateObjectMarkers() {}
    void MoveSecretEnterenceOnCanvas(const SecretEntrance&, int, int) {}
};
