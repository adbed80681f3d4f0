#pragma once
#include "engine/objects/component.h"

// Marks the trigger of an enemy's shield. Rays that do not pierce end there.
class Shield : public Component {};
