#include "hazards/fire_cannon_01.h"
COMPONENT(FireCannon_01)
