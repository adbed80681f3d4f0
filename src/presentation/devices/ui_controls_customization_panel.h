#pragma once
#include "engine/objects/component.h"

// The page on which the player moves the buttons of a touch screen about.
class UIControlsCustomizationPanel : public Component {
public:
    static void UseSavedValues();
    static void SetCustomValuesToDefault();
};
