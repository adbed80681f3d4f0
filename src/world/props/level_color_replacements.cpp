#include "world/props/level_color_replacements.h"

#include "world/world.h"

void LevelColorReplacements::Created() {
    World& world = *World::FindInstance();
    if (isSketchReplacement) KeepAcrossScenes(Object());
    (isSketchReplacement ? world.sketchMaterialReplacements : world.levelColorReplacements) = *this;
}
COMPONENT(LevelColorReplacements)
