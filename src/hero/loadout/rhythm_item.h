/*
 * Looks up the rhythm mode's fixed weapon by slot.
 */
#pragma once
#include "core/profile/game_data.h"

/* Also empty for slots other than Weapon and Melee. */
Ref<SceneObject> RhythmItem(GameData::PlayerCustomizableType slot);
