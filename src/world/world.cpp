#include "world/world.h"

#include "world/world_map.h"

Ref<World> World::FindInstance() {
    if (!instance) instance = FindFirst<World>(Inactive::Include);
    return instance;
}

void World::Created() {
    if (instance == this && Object().GetScene().name == "Kept") return; // the game master has already done it
    instance = *this;
    KeepAcrossScenes(Object());
    if (Scenes::Active().name == "MainMenu") return;
    // Started in a room: the page is that room alone.
    currentLevel = std::make_shared<Level>();
    currentLevel->isEditorStartingLevel = true;
}

void World::Destroyed() {
    if (instance == this) instance = nullptr;
}
COMPONENT(World, Order{order::kManager})
COMPONENT(WorldMap)
