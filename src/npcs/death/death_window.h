#pragma once
#include "npcs/interactable_item_ui.h"

class Button;

// Base of the two windows in which Death speaks to a hero without health. They belong to no package, and can't be
// handed to the other hero.
class DeathWindow : public InteractableItemUI {
public:
    Ref<Button> acceptButton;
    FIELDS(acceptButton)

    Ref<PlatformerCharacter2D> player;

    void UpdateSwapButton(int swapButtonNumber) override;
    void UpdateCoopPlayerMarker() override;
    void ControlPassedOn() override {}

    void Enabled() override;
    void Update() override;

protected:
    void ShowFor(const Ref<PlatformerCharacter2D>& hero);
    bool OpensUnasked() const override { return true; }
};
