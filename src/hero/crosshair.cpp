#include "hero/crosshair.h"

#include "hero/platformer_character_2d.h"

bool Crosshair::UsesPad() const {
    return player && player->usesPad;
}
COMPONENT(Crosshair)
