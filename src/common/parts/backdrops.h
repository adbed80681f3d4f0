#pragma once
#include "engine/objects/component.h"

// Holds the large backdrops that many rooms share. A room has a TiledSpriteRendererProxy, which moves the backdrop into
// it.
class TiledSRContainer : public Component {
public:
    std::vector<Ref<SceneObject>> objects; // by TiledSpriteRendererProxy::TemplateIndex
    FIELDS(objects)
};

// A backdrop that is dark while a room of the epilogue is closed.
class AdditionalScrivoBackground : public Component {
public:
    Color darkColor, lightColor;
    FIELDS(darkColor, lightColor)

    void SetColorDark();
    void SetColorLight();
    static void SetAllDark(bool areDark);

    void Created() override;
};
