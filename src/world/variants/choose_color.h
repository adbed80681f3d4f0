#pragma once
#include "engine/objects/component.h"

// The colours that a comic book gives to things all over its pages. They stand in content/colors.yaml.
class ColorManager : public Component {
public:
    struct ColorInstance {
        std::string colorKeyName;
        std::vector<Color> pageColorsList; // later pages take the last one
        FIELDS(colorKeyName, pageColorsList)
    };
    std::vector<ColorInstance> availableColorsList;
    FIELDS(availableColorsList)
    static inline Ref<ColorManager> cm;

    Color GetValidColor(std::string_view key, int worldIndex) const; // of that page; magenta for an unknown key

    void Created() override;
};

// One of several colours for the picture on the same object.
class ChooseColor : public Component {
public:
    std::vector<Color> colors;
    bool isImage = false; // a widget, or else a sprite in the world
    int chosenColor = -1;
    bool isWorldColorable = false; // it starts in the page's colour of this name
    std::string colorName;
    FIELDS(colors, isImage, chosenColor, isWorldColorable, colorName)

    void SetColor(int index);
    virtual void SetColor(Color color);
    virtual void SetColor(const std::string& key); // the colour of that name on the page that is played
    void SetColorSaveAlpha(Color color);

    void Start() override;
};

// The same for a piece of ground, which stays white in a sketch.
class ChooseTerrainColor : public ChooseColor {
public:
    using ChooseColor::SetColor;
    void SetColor(const std::string& key) override;
};

class SpriteRenderer;

// Pictures that are tinted together.
class ColorableSpriteRenderers : public Component {
public:
    std::vector<Ref<SpriteRenderer>> colorableSpriteRenderers;
    FIELDS(colorableSpriteRenderers)

    void SetColor(Color color); // each keeps its alpha
};
