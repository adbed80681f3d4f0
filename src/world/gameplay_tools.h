#pragma once
#include "world/level.h"

// Helpers that change how a room looks.
namespace GameplayTools {
// Shows or hides a room's foreground decorations, which a low quality setting leaves out.
void DisableForegrounds(const Ref<Scene>& activeScene, bool isShown);
// Switches that room between ink and pencil after seconds of game time, or when the heroes are back there.
Routine EnableSketchAfter(float time, std::weak_ptr<Level> room);
void EpilogueForceSetting(Level::EpilogueSetting setting); // on this room and the one that is added to it
}
