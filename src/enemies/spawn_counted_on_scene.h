#pragma once
#include "engine/objects/component.h"

// Marks an enemy that a boss counts before it calls more.
class SpawnCountedOnScene : public Component {
public:
    bool isShooter = false;
    FIELDS(isShooter)
};
