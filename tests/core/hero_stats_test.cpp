/*
 * Checks how HeroStats counts in the profile and in the run, and how those counts complete
 * challenges and achievements. The tests write goals and starting counts straight into the records
 * of data, raise the counts through static calls of HeroStats and read the flags at once, without
 * a frame between. Some goals are measured against the profile's count and others against the
 * run's, so the two are set apart on purpose.
 */
#include "common/types/damage_info.h"
#include "core/profile_fixture.h"

namespace {
class HeroStatsTest : public ProfileTest {
protected:
    // Returns the profile's own record, so a test sees isCompleted change in it later. inOneRun
    // decides whether the goal is measured by the run's count or by the lifetime one. A related
    // enemy or parameter is not set here; a test that needs one adds it.
    GameData::Challenge& Unlock(Challenge type, StatsNames stat, int goal, bool inOneRun) {
        GameData::Challenge& challenge = data->challenges[Index(type)];
        challenge.isUnlocked = true;
        challenge.relatedStat = stat;
        challenge.requiredValue = goal;
        challenge.isSessionBased = inOneRun;
        return challenge;
    }
};

TEST_F(HeroStatsTest, CountsInTheProfileAndTheRun) {
    data->heroStats[StatsNames::StompKills] = 10;
    HeroStats::IncrementStat(StatsNames::StompKills, 3);
    EXPECT_EQ(data->heroStats[StatsNames::StompKills], 13);
    EXPECT_EQ(session->heroStats[StatsNames::StompKills], 3);
    // With true the value replaces the count: 13 becomes 1, not 14. The run's count is replaced
    // too, since its 3 could not reach 0 in the two steps down that follow.
    HeroStats::IncrementStat(StatsNames::StompKills, 1, true);
    EXPECT_EQ(data->heroStats[StatsNames::StompKills], 1);
    HeroStats::DecrementStat(StatsNames::StompKills);
    // The second step finds the count at 0 and must leave it there.
    HeroStats::DecrementStat(StatsNames::StompKills);
    EXPECT_EQ(data->heroStats[StatsNames::StompKills], 0);
    EXPECT_EQ(session->heroStats[StatsNames::StompKills], 0);

    // Without counts for a run, the profile must still go from 0 to 3, and clearing a value must
    // simply pass.
    session->heroStats = {}; // before the first run
    HeroStats::IncrementStat(StatsNames::StompKills, 3);
    HeroStats::CleanStatValue(StatsNames::AirKills);
    EXPECT_EQ(data->heroStats[StatsNames::StompKills], 3);
}

// Adding 3 to one below the largest int would overflow, so the count must stop at the largest. The
// smallest int cannot be lowered without wrapping either; it must come out as 0, the floor for any
// count.
TEST_F(HeroStatsTest, AHugeSavedCountDoesNotWrapAround) {
    constexpr int kMost = std::numeric_limits<int>::max();
    data->heroStats[StatsNames::StompKills] = kMost - 1;
    HeroStats::IncrementStat(StatsNames::StompKills, 3);
    EXPECT_EQ(data->heroStats[StatsNames::StompKills], kMost);
    data->heroStats[StatsNames::StompKills] = -kMost - 1;
    HeroStats::DecrementStat(StatsNames::StompKills);
    EXPECT_EQ(data->heroStats[StatsNames::StompKills], 0);
}

// The lifetime count starts at 9 and the run's at 0. The first kill makes them 10 and 1, which
// meets the lifetime goal of 10 alone. The second makes them 11 and 2, which meets the run's goal
// of 2 and the achievement's 11. The locked challenge had its goal of 1 met from the start and
// must still stay open.
TEST_F(HeroStatsTest, AMetGoalCompletesWhatIsOpen) {
    data->heroStats[StatsNames::MeleeKills] = 9;
    GameData::Challenge& lifetime = Unlock(Challenge::GeneralMeleeKills, StatsNames::MeleeKills, 10, false);
    GameData::Challenge& run = Unlock(Challenge::PageMeleeKills, StatsNames::MeleeKills, 2, true);
    GameData::Challenge& locked = Unlock(Challenge::KillBosses, StatsNames::MeleeKills, 1, false);
    locked.isUnlocked = false;
    GameData::Achievement& achievement = data->achievements[Index(GameData::AchievementName::MeleeKiller01)];
    achievement.relatedStat = StatsNames::MeleeKills;
    achievement.requiredValue = 11;

    HeroStats::IncrementStat(StatsNames::MeleeKills, hero, 1);
    EXPECT_TRUE(lifetime.isCompleted && lifetime.hadBeenCompletedThisSession);
    EXPECT_FALSE(run.isCompleted || locked.isCompleted || achievement.conditionMet);
    HeroStats::IncrementStat(StatsNames::MeleeKills, hero, 1);
    EXPECT_TRUE(run.isCompleted && achievement.conditionMet);
    EXPECT_FALSE(locked.isCompleted);
    EXPECT_TRUE(session->activeChallengeRewards.empty());
}

// Each mode has its own set of parameters, so the shotgun must be unlocked in all five and not
// just in the one being played. The kill is credited to the other hero, hence player index 1 in
// the reward.
TEST_F(HeroStatsTest, AWeaponChallengeUnlocksTheWeaponEverywhere) {
    Unlock(Challenge::ShotgunKills, StatsNames::ShotgunKills, 1, true).relatedParameterType = Skill::UnlockShotgun;
    HeroStats::IncrementStat(StatsNames::ShotgunKills, other, 1);
    for (Mode mode : {Mode::Easy, Mode::Normal, Mode::Hard, Mode::Harder, Mode::RhythmBased})
        EXPECT_EQ(data->playerParametersByMode(mode)[Index(Skill::UnlockShotgun)].value, 1);
    ASSERT_EQ(session->activeChallengeRewards.size(), 1u);
    // The reward points at the profile's own record, not at a copy of it.
    EXPECT_EQ(session->activeChallengeRewards[0].challenge, &data->challenges[Index(Challenge::ShotgunKills)]);
    EXPECT_EQ(session->activeChallengeRewards[0].challengedPlayerIdx, 1);
}

// Two wins over BossSpider01 are one kind, so the goal of two kinds is not met until BossSpider02
// falls. That win also fulfils the contract, which names this one enemy and ignored the earlier
// wins.
TEST_F(HeroStatsTest, BeatenBossesCountOnceAKind) {
    using Name = GameData::AchievementName;
    data->achievements[Index(Name::KillNumberOfMiniBosses)].requiredValue = 2;
    data->challenges[Index(Challenge::ContractKill)].isUnlocked = true;
    data->challenges[Index(Challenge::ContractKill)].relatedEnemy = DamageSource::BossSpider02;
    data->challenges[Index(Challenge::ContractKill)].requiredValue = 1;

    EXPECT_EQ(HeroStats::CalculateBossWinRatio(), 0);
    HeroStats::IncrementWinStat(DamageSource::BossSpider01, hero);
    HeroStats::IncrementWinStat(DamageSource::BossSpider01, hero);
    EXPECT_FALSE(data->achievements[Index(Name::KillNumberOfMiniBosses)].conditionMet);
    EXPECT_FALSE(data->challenges[Index(Challenge::ContractKill)].isCompleted);
    HeroStats::IncrementWinStat(DamageSource::BossSpider02, hero);
    EXPECT_TRUE(data->achievements[Index(Name::KillNumberOfMiniBosses)].conditionMet);
    EXPECT_TRUE(data->challenges[Index(Challenge::ContractKill)].isCompleted);

    // Beats the mini bosses one by one. At the top of each step, the achievement for all of them
    // may not be met while the win ratio is below 0.7.
    for (int i = 0; i < int(DamageSource::NumElements); ++i) {
        EXPECT_FALSE(data->achievements[Index(Name::KillAllMiniBosses)].conditionMet &&
                     HeroStats::CalculateBossWinRatio() < 0.7f);
        if (DamageInfo::IsMiniBossSource(DamageSource(i))) HeroStats::IncrementWinStat(DamageSource(i), hero);
    }
    EXPECT_TRUE(data->achievements[Index(Name::KillAllMiniBosses)].conditionMet);
    // Wins are now booked for every source, whether it is a boss or not and many for a second
    // time. The ratio must be exactly 1, so repeats and sources that are no bosses do not push it
    // higher.
    for (int i = 0; i < int(DamageSource::NumElements); ++i) HeroStats::IncrementWinStat(DamageSource(i), hero);
    EXPECT_EQ(HeroStats::CalculateBossWinRatio(), 1);
}
}
