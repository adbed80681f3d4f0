#pragma once
#include "engine/objects/component.h"

// A shield that holds as long as its generators live.
// TODO: the shield.
class DependentOnObjectsEnemyShield : public Component {
public:
    bool spawnObjects = false; // it makes its own generators, so many:
    int maxObjectsToSpawnCount = 1;
    bool basedOnRange = false; // or those near it will do
    FIELDS(spawnObjects, basedOnRange, maxObjectsToSpawnCount)
};
