#pragma once
#include "engine/objects/component.h"

// The overlay that asks for a pad that was pulled out.
// TODO: the overlay.
class UIGamepadDisconnected : public Component {};
