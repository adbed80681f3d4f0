#pragma once
#include "engine/objects/component.h"

// The page on which the player drags the buttons of a touch screen about.
class UIControlsCustomizationPanel : public Component {
public:
    static void UseSavedValues();
    static void ResetDefaultPosition();
    static void SetCustomValuesToDefault();

    void Enabled() override;
    void Update() override;
    void Disabled() override;
};
