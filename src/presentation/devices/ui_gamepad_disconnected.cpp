/*
 * Enters the overlay as a component, with no behaviour of its own.
 */
#include "presentation/devices/ui_gamepad_disconnected.h"

COMPONENT(UIGamepadDisconnected)
