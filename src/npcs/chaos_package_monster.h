#pragma once
#include "engine/objects/component.h"

// The monster that guards the package of a chaos room.
// TODO: its fight; so far shields only ask whether it is there.
class ChaosPackageMonster : public Component {};
