#include "world/props/level_color_replacements.h"

#include "world/world.h"

namespace {
// Takes the place of the looks in pencil of the book before, and is kept for all pages of this one.
void ReplaceLooksInPencil(LevelColorReplacements& looksInPencil, World& world) {
    const Ref<LevelColorReplacements> ofBookBefore = world.sketchMaterialReplacements;
    if (ofBookBefore) Destroy(ofBookBefore->Object());
    KeepAcrossScenes(looksInPencil.Object());
    world.sketchMaterialReplacements = looksInPencil;
}
}

// Gives the World these looks of terrain once they are loaded: in colour for a page, in pencil for a whole book.
void LevelColorReplacements::Created() {
    World& world = *World::FindInstance();
    if (isSketchReplacement)
        ReplaceLooksInPencil(*this, world);
    else
        world.levelColorReplacements = *this;
}
COMPONENT(LevelColorReplacements)
