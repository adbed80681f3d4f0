/*
 * Registers the component, whose code is all in its header.
 */
#include "presentation/create_debris_on_destroy.h"

COMPONENT(CreateDebrisOnDestroy)
