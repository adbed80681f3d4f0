#pragma once
#include "engine/objects/component.h"

// Holds the large backdrops that many rooms share. A room has a TiledSpriteRendererProxy, which moves the backdrop into
// it.
class TiledSRContainer : public Component {
public:
    std::vector<Ref<SceneObject>> objects; // by TiledSpriteRendererProxy::TemplateIndex
    FIELDS(objects)
};

// A backdrop that darkens while the narrator's boss fight lasts.
class AdditionalScrivoBackground : public Component {
public:
    Color darkColor, lightColor;
    FIELDS(darkColor, lightColor)

    void SetColorDark();
    void SetColorLight();

    void Created() override;
};
