#pragma once
#include "engine/objects/component.h"

// Waits for a second player on this device.
class AddPlayerPanel : public Component {
public:
    bool isGoingToContinue = false; // with the stored run
};
