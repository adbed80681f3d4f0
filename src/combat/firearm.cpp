#include "combat/firearm.h"

COMPONENT(Firearm)
