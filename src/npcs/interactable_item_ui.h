#pragma once
#include "engine/objects/component.h"

// Base of the windows of packages and people.
// TODO: the window.
class InteractableItemUI : public Component {
public:
    CLASS_ENUM(Currency, GoldenInk, Health)
};
