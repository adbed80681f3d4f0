/*
 * Counts multi-kills in the hero's statistics and marks achievements as met.
 */
#include "combat/multi_kill.h"

#include "combat/combo_system.h"
#include "hero/platformer_character_2d.h"

void GameplayTools::CountMultiKill(int killedEnemies, const Ref<PlatformerCharacter2D>& hero) {
    HeroStats::IncrementStat(StatsNames::MultiKills, 1);
    (void)killedEnemies, (void)hero; // WIRE combo
}

void GameplayTools::MeetAchievement(GameData::AchievementName name, int count) {
    GameData::Achievement& achievement = GameData::FindInstance()->achievements[Index(name)];
    // A count equal to requiredValue is enough, and a lower count later leaves conditionMet set.
    if (count >= achievement.requiredValue) achievement.conditionMet = true;
}
