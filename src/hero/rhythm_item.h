#pragma once
#include "engine/objects/component.h"

// In the rhythm mode a hero begins with this entry of the catalogue of all items, whatever the player chose. None in
// other modes, online, and while the catalogue doesn't have it.
Ref<SceneObject> RhythmItem(size_t list, size_t entry);
