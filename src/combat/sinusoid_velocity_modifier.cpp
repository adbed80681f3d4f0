/*
 * The class stands wholly in its header; only its COMPONENT line is here.
 */
#include "combat/sinusoid_velocity_modifier.h"

COMPONENT(SinusoidVelocityModifier)
