#pragma once
#include "engine/objects/component.h"

// Stands on a bubble in a room that asks the players to read on with the use button. While it is shown, a touch screen
// has that button.
class ContinuePrompt : public Component {
public:
    static int Presses(); // by the host's own heroes in this frame, even while input is blocked; none on a client

    void Enabled() override;
    void Disabled() override;
};
