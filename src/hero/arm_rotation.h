#pragma once
#include "engine/objects/component.h"

// Turns a hero's arm toward the aim.
class ArmRotation : public Component {
public:
    Ref<SceneObject> upperBody;
};
