#pragma once
#include "core/profile/game_data.h"

// What every hero begins with in the rhythm mode, whatever he has chosen; none where the choice counts.
Ref<SceneObject> RhythmItem(GameData::PlayerCustomizableType slot);
