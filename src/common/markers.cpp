/*
 * Registers the two marker components, which have no code of their own.
 */
#include "common/markers.h"

COMPONENT(DisableCulling)
COMPONENT(InteractWithAmmo)
