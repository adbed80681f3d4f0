/*
 * Applies the COMPONENT macro to MusicManager, and defines no methods itself.
 */
#include "presentation/music_manager.h"
COMPONENT(MusicManager)
