#pragma once
#include "engine/objects/component.h"

// A floor that moves and takes along who stands on it.
class MovingPlatform : public Component {
public:
    bool isDestroyingOnPathEnd = false; // one of a stream that goes one way
    FIELDS(isDestroyingOnPathEnd)
    Vec3 lastFramePosition, movementVector3;

    void Start() override { lastFramePosition = Position(); }
    void Update() override;
};
