#pragma once
#include "engine/objects/component.h"

// On the trigger of a shield that an enemy carries: rays that don't pierce end there.
class Shield : public Component {};
