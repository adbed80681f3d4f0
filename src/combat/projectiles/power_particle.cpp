/*
 * Holds just the component's registration, as its methods are inline.
 */
#include "combat/projectiles/power_particle.h"

COMPONENT(PowerParticle)
