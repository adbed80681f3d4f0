#pragma once
#include "engine/objects/component.h"

// The page on which the player moves the buttons of a touch screen about.
// TODO: the page itself; only applying and resetting saved positions exists.
class UIControlsCustomizationPanel : public Component {
public:
    static void UseSavedValues();
    static void SetCustomValuesToDefault();
};
