/*
 * Registers the component whose shared counter picks the ambient sound.
 */
#include "presentation/ambient_player.h"
COMPONENT(AmbientPlayer)
