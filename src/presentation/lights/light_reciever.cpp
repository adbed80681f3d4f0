/*
 * Registers a bare mark that adds no data or behaviour to `Component`.
 */
#include "presentation/lights/light_reciever.h"

COMPONENT(LightReciever)
