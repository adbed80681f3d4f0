#pragma once
#include "engine/objects/component.h"

// The frame around the screen while a super power runs.
class SuperPowerUI : public Component {
public:
    void ResetUi();
};
