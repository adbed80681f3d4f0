#pragma once
#include "engine/objects/component.h"

// One of several colours for the picture on the same object.
class ChooseColor : public Component {
public:
    std::vector<Color> colors;
    bool isImage = false; // a widget, or else a sprite in the world
    int chosenColor = -1;
    FIELDS(colors, isImage, chosenColor)

    void SetColor(int index);
    virtual void SetColor(Color color);
    void SetColorSaveAlpha(Color color);
    // By its name in content/colors.yaml, for the page that is played. One that isn't there is magenta.
    void SetColor(const std::string& key);
};
