/*
 * Makes Explosion known as a component; its methods are defined inline in the header.
 */
#include "combat/explosion.h"

COMPONENT(Explosion)
