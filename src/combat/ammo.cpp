#include "combat/ammo.h"

COMPONENT(Ammo)
