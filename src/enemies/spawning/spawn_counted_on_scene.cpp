/*
 * Holds just the COMPONENT line, since the counting is done inline in the header.
 */
#include "enemies/spawning/spawn_counted_on_scene.h"

COMPONENT(SpawnCountedOnScene)
