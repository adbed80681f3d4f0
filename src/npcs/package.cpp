/*
 * Applies COMPONENT to Package, whose few methods are written in its header.
 */
#include "npcs/package.h"

COMPONENT(Package)
