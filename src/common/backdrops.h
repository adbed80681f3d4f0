#pragma once
#include "engine/objects/component.h"

// Large pictures that many rooms show, and which therefore exist once. A room has a TiledSpriteRendererProxy in their
// place, which brings them along.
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
