#pragma once
#include "engine/objects/component.h"

// On an enemy that a door has let out.
// TODO: playing its animation "Door", during which it cannot be hurt.
class ExitDoorAnimation : public Component {};
