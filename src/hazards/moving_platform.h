#pragma once
#include "engine/objects/component.h"

// A moving floor that carries whoever stands on it.
class MovingPlatform : public Component {
public:
    bool isDestroyingOnPathEnd = false; // for platforms that travel one way in a stream
    FIELDS(isDestroyingOnPathEnd)
    Vec3 lastFramePosition, movementVector3;
    bool hasActiveEnemy = false; // one rides on it
    int chosenSignIndex = 0;

    void SetSignApperance(int signIdx) { chosenSignIndex = signIdx; } // TODO: show that sign

    void Start() override { lastFramePosition = Position(); }
    void Update() override;
};
