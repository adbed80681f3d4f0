#pragma once
#include "core/game_data.h"

class PlatformerCharacter2D;

namespace GameplayTools {
// Two or more have died of one shot, blast or strike: it is noted, and may give the hero's combo more time.
void CountMultiKill(int killedEnemies, const Ref<PlatformerCharacter2D>& hero);
// When so many are enough for it.
void MeetAchievement(GameData::AchievementName name, int count);
}
