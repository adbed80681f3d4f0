#include "world/props/level_color_replacements.h"

#include "world/world.h"

void LevelColorReplacements::Created() {
    World& world = *World::FindInstance();
    if (isSketchReplacement) {
        if (world.sketchMaterialReplacements) Destroy(world.sketchMaterialReplacements->Object()); // of the book before
        KeepAcrossScenes(Object());
    }
    (isSketchReplacement ? world.sketchMaterialReplacements : world.levelColorReplacements) = *this;
}
COMPONENT(LevelColorReplacements)
