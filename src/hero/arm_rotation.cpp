/*
 * Only registers the class that turns a hero's arm.
 */
#include "hero/arm_rotation.h"

COMPONENT(ArmRotation)
