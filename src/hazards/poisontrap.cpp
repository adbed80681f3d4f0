/*
 * Holds only the damage data of a puddle, without overriding any callback.
 */
#include "hazards/poisontrap.h"

COMPONENT(Poisontrap)
