#pragma once
#include "engine/objects/component.h"

// Hides its object from players who don't want to see blood.
class DisableOnNoBlood : public Component {
public:
    void Created() override;
};
