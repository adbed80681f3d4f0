#include "presentation/devices/ui_controls_customization_panel.h"

#include "core/game_master.h"
#include "presentation/devices/android_input.h"

void UIControlsCustomizationPanel::UseSavedValues() {
    AndroidInput& touch = *GameMaster::gm->androidInput;
    for (size_t i = 0; i < touch.movableButtons.size(); ++i)
        if (touch.movableButtons[i]) touch.movableButtons[i]->SetPosition(touch.customPositions[i]);
}

void UIControlsCustomizationPanel::SetCustomValuesToDefault() {
    AndroidInput& touch = *GameMaster::gm->androidInput;
    touch.customPositions = touch.defaultPositions;
}

COMPONENT(UIControlsCustomizationPanel)
