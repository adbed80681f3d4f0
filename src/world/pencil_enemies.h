#pragma once
#include "world/world.h"

// While one of these lives, the templates of enemies are their twins in pencil.
class PencilEnemies {
public:
    explicit PencilEnemies(bool isWanted = true) {
        if (isWanted) world_.isSketchbook = true;
    }
    ~PencilEnemies() { world_.isSketchbook = wasSketchbook_; }
    PencilEnemies(const PencilEnemies&) = delete;
    PencilEnemies& operator=(const PencilEnemies&) = delete;

private:
    World& world_ = *World::FindInstance();
    const bool wasSketchbook_ = world_.isSketchbook;
};
