#pragma once
#include "combat/damage_source.h"
#include "common/direction.h"
#include "engine/scenes/scene.h"

// What is known of a room before it is loaded.
struct LevelDescription {
    std::vector<Vec2> entrancesPositions;
    std::vector<Direction> entrancesDirections;
};

class SyncedObject;

// One room of the page.
struct Level {
    LevelDescription description;
    Vec2 gridPosition, gridSize{1, 1}; // in cells
    Ref<Scene> loadedScene;
    DamageSource chosenBoss = DamageSource::NotSet;
    bool isEditorStartingLevel = false; // the game was started in this room
    bool isSecretLevel = false, isStoryLevel = false;
    bool isSketchActive = false;                                          // drawn in pencil
    float lowestColliderYPosition = std::numeric_limits<float>::lowest(); // whoever is below it fell out of the room
    std::map<int, Ref<SyncedObject>> syncedObjectsByID;                   // what both devices know by the same number

    bool HasBoss() const { return chosenBoss != DamageSource::NotSet; }
    void LevelStart() {}
    void CreateSpikes(); // what is drawn as spikes hurts
    void FindLowestCollider();
};
