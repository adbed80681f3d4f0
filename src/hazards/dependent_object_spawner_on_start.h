#pragma once
#include "engine/objects/component.h"

// Spawns an enemy's companions, such as its drones, when the enemy first appears.
// TODO: the spawning.
class DependentObjectSpawnerOnStart : public Component {
public:
    bool loadedFromSave = false; // the companions exist already
};
