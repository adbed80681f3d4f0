#pragma once
#include "engine/objects/component.h"

// An enemy that can't be seen at times.
class InvisibleObject : public Component {
public:
    bool isHidden = false;
};
