/*
 * Holds no logic and only passes the empty ExitDoorAnimation to COMPONENT.
 */
#include "enemies/exit_door_animation.h"

COMPONENT(ExitDoorAnimation)
