#include "hero/platformer_character_2d.h"

COMPONENT(PlatformerCharacter2D)
