/*
 * Registers Tutorial as a component, and holds nothing else.
 */
#include "progression/tutorial.h"

COMPONENT(Tutorial)
