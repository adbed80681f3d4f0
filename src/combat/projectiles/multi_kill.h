#pragma once
#include "core/profile/game_data.h"

class PlatformerCharacter2D;

namespace GameplayTools {
// Records that one shot, blast or melee attack killed two or more enemies. This may extend the hero's combo time.
void CountMultiKill(int killedEnemies, const Ref<PlatformerCharacter2D>& hero);
// Marks the achievement as met if `count` reaches its required value.
void MeetAchievement(GameData::AchievementName name, int count);
}
