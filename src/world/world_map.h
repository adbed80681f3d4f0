#pragma once
#include "engine/objects/component.h"

class Canvas;
class Image;
class MapRenderCamera;
class SecretEntrance;
class World;

// The map of the page, drawn as its rooms are discovered.
class WorldMap : public Component {
public:
    Ref<Canvas> canvas;         // switched on while the map is open
    Ref<SceneObject> inGameMap; // what is drawn on it, and this component
    Ref<Image> backgroundImage;
    Ref<MapRenderCamera> mapRenderCamera;
    FIELDS(canvas, inGameMap, backgroundImage, mapRenderCamera)
    bool canShowMap = false;        // it may be opened now
    bool willGoToNextLevel = false; // the heroes stand in an opening, and go through in the next frame

    // In cells, and always inside the current room.
    static Vec3 TransformToGridPosition(const SceneObject& objectTransform);

    // TODO: the map itself.
    void Generate(World&) {}
    void LevelStart() {}
    void OnShow() {}
    void WorldMapScaling() {}
    void RevealMap() {} // shows what is where without having been there
    void DevModeRevealMap() {}
    void UpdateObjectMarkers() {}
    void MoveSecretEnterenceOnCanvas(const SecretEntrance&, int, int) {}
};
