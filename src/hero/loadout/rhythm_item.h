#pragma once
#include "engine/objects/component.h"

// Returns the template of that name, with which a hero starts in rhythm mode regardless of the player's choice.
// Returns none in other modes and online.
Ref<SceneObject> RhythmItem(std::string_view name);
