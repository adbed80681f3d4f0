/*
 * Makes InvisibleObject known to the engine as one of its components.
 */
#include "enemies/invisible_object.h"

COMPONENT(InvisibleObject)
