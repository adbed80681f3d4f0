#pragma once
#include "engine/objects/component.h"

class RenderTexture;
class WorldMap;

// Draws the map into a picture, without what lies about on it, for the cutscene that turns the page. It is switched on
// for one frame each time.
class MapRenderCamera : public Component {
public:
    Vec2 pictureSize{1280, 720}; // pixels
    FIELDS(pictureSize)
    Ref<RenderTexture> oldRenderTexture, newRenderTexture; // of the page that is finished, and of the next one

    static constexpr bool kOfNextPage = true, kOfFormerPage = false; // for RenderMap: which of the two it fills
    void RenderMap(bool toNewRenderTexture);
    void CleanIntrestPointsOnRender();

    void Created() override;
    void Destroyed() override;

private:
    void CopyMap(const WorldMap& map);
    void DrawCopy(bool isOfNextPage);
    void TidyCopy(bool isOfNextPage);

    Ref<SceneObject> copy_; // of the map
};

// One cell of the map.
class MapTile : public Component {
public:
    int imageIndex = 0; // which part of a room it shows
    FIELDS(imageIndex)

    void SetImageIndex(int index) { imageIndex = index; }
};
