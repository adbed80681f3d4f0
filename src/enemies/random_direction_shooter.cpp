/*
 * Applies COMPONENT to RandomDirectionShooter, which holds a velocity but has no methods that set
 * it.
 */
#include "enemies/random_direction_shooter.h"
COMPONENT(RandomDirectionShooter)
