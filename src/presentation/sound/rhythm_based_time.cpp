#include "presentation/sound/rhythm_based_time.h"
COMPONENT(RhythmBasedTime)
