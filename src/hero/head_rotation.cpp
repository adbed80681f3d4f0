/*
 * Switches the turning of the head on or off when a level starts.
 */
#include "hero/head_rotation.h"

#include "world/world.h"

void HeadRotation::LevelStart() {
    SetEnabled(World::IsInRoom());
}
COMPONENT(HeadRotation)
