#include "hazards/w03_laser_explosion.h"

COMPONENT(W03LaserExplosion)
