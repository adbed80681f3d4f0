#pragma once
#include "engine/objects/component.h"
#include "engine/render/sprite.h"

// One of several pictures for the same object.
class ChooseAppearance : public Component {
public:
    std::vector<Asset<Sprite>> sprites;
    std::vector<int> odds;
    int chosenAppearance = -1;
    bool isImage = false; // a widget, or else a sprite in the world
    FIELDS(sprites, odds, chosenAppearance, isImage)

    void SetAppearance(int index); // one that isn't in the list leaves the picture as it is
};
