/*
 * Names to the engine a vehicle whose `isMoving` field alone answers `DrivesAlongPath`.
 */
#include "enemies/w02_tank_state_machine.h"

COMPONENT(W02TankStateMachine)
