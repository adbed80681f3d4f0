#include "world/props/level_color_replacements.h"

#include "world/world.h"

// Gives these looks to the World. Those in pencil are kept for the whole book, and those in colour for a page.
void LevelColorReplacements::Created() {
    World& world = *World::FindInstance();
    if (!isSketchReplacement) {
        world.levelColorReplacements = *this;
        return;
    }
    if (world.sketchMaterialReplacements) Destroy(world.sketchMaterialReplacements->Object()); // of the book before
    KeepAcrossScenes(Object());
    world.sketchMaterialReplacements = *this;
}
COMPONENT(LevelColorReplacements)
