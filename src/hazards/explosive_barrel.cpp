/*
 * Registers the barrel component, which holds a single tunable number.
 */
#include "hazards/explosive_barrel.h"

COMPONENT(ExplosiveBarrel)
