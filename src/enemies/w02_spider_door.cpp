/*
 * Names to the engine a component without fields or methods of its own.
 */
#include "enemies/w02_spider_door.h"

COMPONENT(W02SpiderDoor)
