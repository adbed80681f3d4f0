#pragma once
#include "combat/combo_system.h"
#include "core/run/session_data.h"
#include "hero/platformer_character_2d.h"

// Called when a box or a person is used up: combos run again, and no hero counts as standing beside it.
inline void ReleaseHeroes() {
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers)
        hero->comboSystem->isPaused = hero->isNearPackage = false;
}
