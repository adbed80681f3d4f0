/*
 * Applies COMPONENT to Shield, whose presence on an object is all it contributes, without state.
 */
#include "enemies/shield.h"

COMPONENT(Shield)
