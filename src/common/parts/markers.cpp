/*
 * Registers the two markers, whose classes have no code of their own.
 */
#include "common/parts/markers.h"

COMPONENT(DisableCulling)
COMPONENT(InteractWithAmmo)
