/*
 * Registers RoomClosing with the engine's component system, under its class name.
 */
#include "world/room_closing.h"
COMPONENT(RoomClosing)
