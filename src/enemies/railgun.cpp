/*
 * Applies COMPONENT to Railgun, which adds no members of its own to Component.
 */
#include "enemies/railgun.h"

COMPONENT(Railgun)
