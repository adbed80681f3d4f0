#pragma once
#include "engine/objects/component.h"

// Base of the cheat panels. The game is paused while one is open, and "Cancel" closes it.
class DeveloperPanel : public Component {
public:
    void ClosePanel();

    void Enabled() override;
    void Update() override;
    void Disabled() override;

protected:
    void SwitchTo(Component& other); // the game stays paused
};
