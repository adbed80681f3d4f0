/*
 * Names to the engine a component that pairs an enemy with a flag.
 */
#include "enemies/w02_door.h"

COMPONENT(W02Door)
