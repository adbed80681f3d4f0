#include "hero/crosshair.h"

COMPONENT(Crosshair)
