#pragma once
#include "combat/damage_source.h"
#include "engine/scenes/scene.h"

// One room of the page.
struct Level {
    Vec2 gridPosition, gridSize{1, 1}; // in cells
    Ref<Scene> loadedScene;
    DamageSource chosenBoss = DamageSource::NotSet;
    bool isEditorStartingLevel = false; // the game was started in this room
    bool isSecretLevel = false, isStoryLevel = false;
    bool isSketchActive = false; // drawn in pencil

    bool HasBoss() const { return chosenBoss != DamageSource::NotSet; }
    void LevelStart() {}
};
