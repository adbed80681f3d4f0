/*
 * Books a multi-kill in the hero's statistics and combo time, and checks counts against what
 * achievements require.
 */
#include "combat/projectiles/multi_kill.h"

#include "combat/combo_system.h"
#include "hero/bonuses.h"
#include "hero/platformer_character_2d.h"

namespace {
constexpr float kTimeForEach = 0.2f; // seconds
}

void GameplayTools::CountMultiKill(int killedEnemies, const Ref<PlatformerCharacter2D>& hero) {
    HeroStats::IncrementStat(StatsNames::MultiKills, 1);
    const int level = SkillLevel(Skill::MultiKillComboTime);
    // Without the skill, a hero or his combo system only the statistic changes. Three kills give
    // 0.6 seconds.
    if (level > 0 && hero && hero->comboSystem)
        hero->comboSystem->MultikillExtendedComboTime(float(killedEnemies) * kTimeForEach);
}

void GameplayTools::MeetAchievement(GameData::AchievementName name, int count) {
    GameData::Achievement& achievement = GameData::FindInstance()->achievements[Index(name)];
    // A smaller count later doesn't take back what was met.
    if (count >= achievement.requiredValue) achievement.conditionMet = true;
}
