#pragma once
#include "engine/objects/component.h"

// The hatch out of which spider bots drop.
// TODO: the opening, and its bots.
class W02SpiderDoor : public Component {};
