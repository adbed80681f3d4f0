/*
 * Applies the COMPONENT macro to RhythmBasedTime, and defines no methods itself.
 */
#include "presentation/rhythm_based_time.h"
COMPONENT(RhythmBasedTime)
