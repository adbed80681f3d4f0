#include "presentation/sound/music_manager.h"
COMPONENT(MusicManager)
