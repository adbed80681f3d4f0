#pragma once
#include "engine/objects/component.h"

// The menu of a paused game.
class PauseMenuPanel : public Component {
public:
    bool shouldAnimateLogo = true; // when it is next shown
};
