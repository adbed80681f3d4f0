/*
 * Applies COMPONENT to PowerParticle once, and defines no methods here.
 */
#include "combat/power_particle.h"

COMPONENT(PowerParticle)
