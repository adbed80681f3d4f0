#include "combat/combo_system.h"

COMPONENT(ComboSystem)
