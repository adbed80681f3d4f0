#pragma once
#include "engine/objects/component.h"

// Marks an enemy that a nest or a boss counts before it calls more.
class SpawnCountedOnScene : public Component {
public:
    bool isShooter = false;
    FIELDS(isShooter)

    static int ActiveCount() { return activeCount; }

    void Enabled() override { ++activeCount; }
    void Disabled() override { --activeCount; }

private:
    static inline int activeCount = 0; // spares nests a search of the room in every frame
};
