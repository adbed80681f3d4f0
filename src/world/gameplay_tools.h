#pragma once
#include "world/level.h"

// Helpers that change how a room looks.
namespace GameplayTools {
// Activates (`state` true) or deactivates a room's foreground decorations, which a low quality setting hides.
void DisableForegrounds(const Ref<Scene>& activeScene, bool state);
Routine EnableSketchAfter(float time); // switches the room between ink and pencil, after seconds of game time
void EpilogueForceSetting(Level::EpilogueSetting setting); // on this room and the one that is added to it
}
