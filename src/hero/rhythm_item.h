#pragma once
#include "engine/objects/component.h"

// Returns the catalogue entry that a hero starts with in rhythm mode, regardless of the player's choice. Returns none
// in other modes, online, and when the catalogue lacks the entry.
Ref<SceneObject> RhythmItem(size_t list, size_t entry);
