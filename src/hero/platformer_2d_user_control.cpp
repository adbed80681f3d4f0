#include "hero/platformer_2d_user_control.h"

#include "world/world.h"

void Platformer2DUserControl::LevelStart() {
    SetEnabled(World::IsInRoom());
}
COMPONENT(Platformer2DUserControl)
