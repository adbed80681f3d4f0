#include "core/profile/hero_stats.h"

#include "common/types/damage_info.h"
#include "core/run/session_data.h"
#include "engine/random.h"
#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"
#include "progression/challenge_life.h"

namespace {
// Returns the run's statistics; none before the first run since the program's start, when only the profile counts.
HeroStats* RunStats() {
    Ref<SessionData> session = SessionData::FindInstance();
    return session && !session->heroStats.statsValues.empty() ? &session->heroStats : nullptr;
}

// Changes the profile's statistics, and the run's if there are any.
void ChangeBoth(const auto& change) {
    change(GameData::FindInstance()->heroStats);
    if (HeroStats* run = RunStats()) change(*run);
}

// Returns whether a goal is met, in this run or in all of them.
bool HasReached(int goal, bool inThisRun, const auto& count) {
    const HeroStats* stats = inThisRun ? RunStats() : &GameData::FindInstance()->heroStats;
    return stats && count(*stats) >= goal;
}

// Returns how many of these enemies there are, and how many of them were ever beaten.
std::pair<int, int> CountBeaten(bool (*isOne)(DamageSource)) {
    const std::vector<int>& wins = GameData::FindInstance()->heroStats.winCount;
    int all = 0, beaten = 0;
    for (size_t i = 0; i < wins.size(); ++i)
        if (isOne(DamageSource(i))) {
            ++all;
            if (wins[i] > 0) ++beaten;
        }
    return {all, beaten};
}

// Called for each victory over an enemy. It may have been the last one that a challenge asks for.
void WinChallengesIfBeatenEnough(DamageSource enemy, const Ref<PlatformerCharacter2D>& player) {
    const auto victories = [&](const HeroStats& stats) { return stats.WinsOver(enemy); };
    for (GameData::Challenge& challenge : GameData::FindInstance()->challenges) {
        if (challenge.relatedEnemy != enemy || !challenge.CanBeCompleted()) continue;
        const bool isOnlyThisRunCounted = challenge.isSessionBased;
        if (HasReached(challenge.requiredValue, isOnlyThisRunCounted, victories)) ChallengeLife::Win(challenge, player);
    }
}

// Wins the challenges for which the statistic's new value is enough. Those that a hero has taken are left out: for them
// only what he does from then on counts, and ChallengeLife::Count lets him win.
void WinChallengesOf(StatsNames stat, const Ref<PlatformerCharacter2D>& player) {
    const auto value = [&](const HeroStats& stats) { return stats[stat]; };
    for (GameData::Challenge& challenge : GameData::FindInstance()->challenges) {
        if (challenge.relatedStat != stat || !challenge.CanBeCompleted()) continue;
        const bool isTaken = bool(ChallengeLife::OwnerOf(challenge));
        if (isTaken) continue;
        if (HasReached(challenge.requiredValue, challenge.isSessionBased, value)) ChallengeLife::Win(challenge, player);
    }
}

// Meets the achievements for which the statistic's new value is enough. The profile then awards them.
void MeetAchievementsOf(StatsNames stat) {
    const auto value = [&](const HeroStats& stats) { return stats[stat]; };
    for (GameData::Achievement& achievement : GameData::FindInstance()->achievements) {
        if (achievement.relatedStat != stat || !achievement.canReceive) continue;
        if (HasReached(achievement.requiredValue, achievement.isSessionBased, value)) achievement.conditionMet = true;
    }
}

// Called when a mini-boss is beaten. One achievement is for several kinds of them, and the other one is for all.
void MeetMiniBossAchievements() {
    using enum GameData::AchievementName;
    GameData& profile = *GameData::FindInstance();
    const int beaten = CountBeaten(DamageInfo::IsMiniBossSource).second;
    profile.MeetAchievement(KillNumberOfMiniBosses, beaten);
    if (beaten >= DamageInfo::numberOfMiniBosses) profile.achievements[Index(KillAllMiniBosses)].conditionMet = true;
}
}

// Throws when these were stored by a game with other enemies or statistics, or were changed by hand.
void HeroStats::ExpectWhole() const {
    const size_t kinds = Index(DamageSource::NumElements);
    if (statsValues.size() != Index(StatsNames::NumElements) || winCount.size() != kinds || lossCount.size() != kinds)
        throw GameError("stored statistics are of other content");
    for (const auto* counts : {&winCount, &lossCount})
        if (std::ranges::min(*counts) < 0) throw GameError("stored statistics count less than nothing");
}

// Nothing has been counted yet. A few entries aren't counts: they say after how many kills something happens next.
void HeroStats::Initialize() {
    statsValues.assign(Index(StatsNames::NumElements), 0);
    winCount.assign(Index(DamageSource::NumElements), 0);
    lossCount.assign(Index(DamageSource::NumElements), 0);
    (*this)[StatsNames::PotionDropAfter] = Random(8, 16);
    (*this)[StatsNames::GrenadesDropAfter] = Random(4, 16);
    (*this)[StatsNames::ExecutionAfter] = Random(8, 20);
}

// Notes the combo if it is the longest until now.
void HeroStats::CalculateMaxCombo(int actualCombo) {
    int& best = (*this)[StatsNames::MaxCombo];
    best = std::max(best, actualCombo);
}

// Takes over what the other statistics have counted, but not their time.
void HeroStats::OverrideValues(const HeroStats& other) {
    statsValues = other.statsValues;
    winCount = other.winCount;
    lossCount = other.lossCount;
}

// Returns the most health that the hero can have.
int HeroStats::GetHealth() const {
    GameData::FindInstance()->SetMaxHPInHeroStats(); // brings the statistic up to date
    return (*this)[StatsNames::MaxHealth];
}

int HeroStats::GetActualHealth(const Ref<PlatformerCharacter2D>& hero) const {
    return std::max(0, SessionData::FindInstance()->GetActualPlayerHP(hero)); // the last hit may take more than he had
}

int HeroStats::GetBaseCritical(const Ref<PlatformerCharacter2D>& hero) const {
    return GameData::FindInstance()->CalculateBaseCriticalChance(hero);
}

float HeroStats::GetCritcalDamage(const Ref<PlatformerCharacter2D>& hero) const {
    return GameData::FindInstance()->CalculateBaseCriticalDamage(hero) * 100;
}

int HeroStats::GetMaxCarriedGrenades(const Ref<PlatformerCharacter2D>& hero) const {
    return GameData::FindInstance()->GetCarriedGranades(hero);
}

int HeroStats::GetArmor(const Ref<PlatformerCharacter2D>& hero) const {
    return hero->inventory->GetArmor();
}

int HeroStats::GetTotalArmor(const Ref<PlatformerCharacter2D>& hero) const {
    return hero->inventory->GetTotalArmor();
}

// Adds to a statistic, or sets it to `value` if `overrideStatValue` says so. That may win challenges and achievements.
void HeroStats::IncrementStat(StatsNames stat, int value, bool overrideStatValue,
                              const Ref<PlatformerCharacter2D>& player) {
    ChangeBoth([&](HeroStats& stats) { stats[stat] = overrideStatValue ? value : CappedSum(stats[stat], value); });
    ChallengeLife::Count(stat, value, overrideStatValue, player);
    CheckChallengesAchievements(stat, player);
}

void HeroStats::DecrementStat(StatsNames stat) {
    ChangeBoth([&](HeroStats& stats) { stats[stat] = std::max(0, CappedSum(stats[stat], -1)); });
}

void HeroStats::CleanStatValue(StatsNames stat) {
    ChangeBoth([&](HeroStats& stats) { stats[stat] = 0; });
}

// Called when a statistic has changed, which may win a challenge or an achievement.
void HeroStats::CheckChallengesAchievements(StatsNames stat, const Ref<PlatformerCharacter2D>& player) {
    WinChallengesOf(stat, player);
    MeetAchievementsOf(stat);
}

void HeroStats::CompleteChallenge(int index, const Ref<PlatformerCharacter2D>& challengedPlayer) {
    ChallengeLife::Win(GameData::FindInstance()->challenges.at(size_t(index)), challengedPlayer);
}

// Counts a victory over an enemy, which may win challenges and meet achievements.
void HeroStats::IncrementWinStat(DamageSource enemy, const Ref<PlatformerCharacter2D>& player) {
    ChangeBoth([&](HeroStats& stats) { ++stats.winCount.at(Index(enemy)); });
    WinChallengesIfBeatenEnough(enemy, player);
    if (DamageInfo::IsMiniBossSource(enemy)) MeetMiniBossAchievements();
}

void HeroStats::IncrementLossStat(DamageSource enemy) {
    ChangeBoth([&](HeroStats& stats) { ++stats.lossCount.at(Index(enemy)); });
}

float HeroStats::CalculateBossWinRatio() {
    auto [all, beaten] = CountBeaten(DamageInfo::IsBossSource);
    return float(beaten) / float(all);
}
