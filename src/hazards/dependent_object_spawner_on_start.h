#pragma once
#include "engine/objects/component.h"

// Makes what belongs to an enemy, such as its drones, when that enemy first appears.
class DependentObjectSpawnerOnStart : public Component {
public:
    bool loadedFromSave = false; // they are there already
};
