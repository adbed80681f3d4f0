#pragma once
#include "engine/objects/component.h"

// Moves the main camera after the heroes.
class CameraController : public Component {
public:
    void LevelStart(); // off outside of rooms

    void Destroyed() override;
};
