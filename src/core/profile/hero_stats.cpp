#include "core/profile/hero_stats.h"

#include "common/current.h"
#include "common/types/damage_info.h"
#include "coop/messages/item_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/run/session_data.h"
#include "engine/log.h"
#include "engine/random.h"
#include "hero/bonuses.h"
#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"

namespace {
using Challenge = GameData::Challenge;

// Returns the run's statistics; none before the first run since the program's start, when only the profile counts.
HeroStats* RunStats() {
    Ref<SessionData> session = SessionData::FindInstance();
    return session && !session->heroStats.statsValues.empty() ? &session->heroStats : nullptr;
}

void ChangeBoth(const auto& change) {
    change(GameData::FindInstance()->heroStats);
    if (HeroStats* run = RunStats()) change(*run);
}

// Returns whether a goal is met, in this run or in all of them.
bool HasReached(int goal, bool inThisRun, const auto& count) {
    const HeroStats* stats = inThisRun ? RunStats() : &GameData::FindInstance()->heroStats;
    return stats && count(*stats) >= goal;
}

// An enemy may fall to another weapon on each device, so online the host counts for both what a running challenge asks.
bool IsCountedByHost(StatsNames stat) {
    return IsPlayedOnline() && RunStats() &&
           std::ranges::any_of(GameData::FindInstance()->challenges, [&](const Challenge& challenge) {
               return challenge.relatedStat == stat && challenge.CanBeCompleted();
           });
}

void CompleteChallenges(const Ref<PlatformerCharacter2D>& player, const auto& isMet) {
    if (!TorvexMultiplayer::IsHost()) return; // the host tells of it
    auto& challenges = GameData::FindInstance()->challenges;
    for (size_t i = 0; i < challenges.size(); ++i)
        if (challenges[i].CanBeCompleted() && isMet(challenges[i])) HeroStats::CompleteChallenge(int(i), player);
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
}

void HeroStats::ExpectWhole() const {
    const size_t kinds = Index(DamageSource::NumElements);
    if (statsValues.size() != Index(StatsNames::NumElements) || winCount.size() != kinds || lossCount.size() != kinds)
        throw GameError("stored statistics are of other content");
}

void HeroStats::Initialize() {
    statsValues.assign(Index(StatsNames::NumElements), 0);
    winCount.assign(Index(DamageSource::NumElements), 0);
    lossCount.assign(Index(DamageSource::NumElements), 0);
    (*this)[StatsNames::PotionDropAfter] = Random(8, 16);
    (*this)[StatsNames::GrenadesDropAfter] = Random(4, 16);
    (*this)[StatsNames::ExecutionAfter] = Random(8, 20);
}

void HeroStats::CalculateMaxCombo(int actualCombo) {
    int& best = (*this)[StatsNames::MaxCombo];
    best = std::max(best, actualCombo);
}

void HeroStats::OverrideValues(const HeroStats& other) {
    for (auto list : {&HeroStats::statsValues, &HeroStats::winCount, &HeroStats::lossCount})
        for (size_t i = 0; i < (other.*list).size(); ++i) (this->*list).at(i) = (other.*list)[i];
}

int HeroStats::GetHealth() const {
    GameData::FindInstance()->SetMaxHPInHeroStats();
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

// A host has no say over other statistics: some of them end in the profile.
void PlayerStatsMessage::Process() {
    if (value >= 0 && IsCountedByHost(StatsNames(stat))) (*RunStats())[StatsNames(stat)] = value;
}

void HeroStats::IncrementStat(StatsNames stat, int value, bool overrideStatValue,
                              const Ref<PlatformerCharacter2D>& player) {
    const auto change = [&](HeroStats& stats) {
        stats[stat] = overrideStatValue ? value : CappedSum(stats[stat], value);
    };
    const bool isShared = IsCountedByHost(stat), isHost = TorvexMultiplayer::IsHost();
    if (isShared && !isHost)
        change(GameData::FindInstance()->heroStats);
    else
        ChangeBoth(change);
    if (isShared && isHost) PlayerStatsMessage::Send(stat, (*RunStats())[stat]);
    CheckChallengesAchievements(stat, player);
}

void HeroStats::DecrementStat(StatsNames stat) {
    ChangeBoth([&](HeroStats& stats) { stats[stat] = std::max(0, CappedSum(stats[stat], -1)); });
}

void HeroStats::CleanStatValue(StatsNames stat) {
    ChangeBoth([&](HeroStats& stats) { stats[stat] = 0; });
}

void HeroStats::CheckChallengesAchievements(StatsNames stat, const Ref<PlatformerCharacter2D>& player) {
    auto value = [&](const HeroStats& stats) { return stats[stat]; };
    CompleteChallenges(player, [&](const Challenge& challenge) {
        return challenge.relatedStat == stat && HasReached(challenge.requiredValue, challenge.isSessionBased, value);
    });
    for (GameData::Achievement& achievement : GameData::FindInstance()->achievements)
        if (achievement.canReceive && achievement.relatedStat == stat &&
            HasReached(achievement.requiredValue, achievement.isSessionBased, value))
            achievement.conditionMet = true;
}

void HeroStats::CompleteChallenge(int index, const Ref<PlatformerCharacter2D>& challengedPlayer) {
    Ref<GameData> data = GameData::FindInstance();
    Challenge& challenge = data->challenges.at(size_t(index));
    if (TorvexMultiplayer::IsHost()) HeroStatsChallengeMessage::Send(true, challenge);
    challenge.isCompleted = challenge.hadBeenCompletedThisSession = true;

    if (data->IsWeaponChallenge(&challenge) || data->IsMeleeWeaponChallenge(&challenge) ||
        challenge.npcType == NPCType::Death)
        SessionData::FindInstance()->activeChallengeRewards.emplace_back(
            &challenge, nullptr, challengedPlayer ? challengedPlayer->playerIndex : 0, false);

    Skill type = challenge.relatedParameterType;
    bool isWeapon = type == Skill::UnlockSniperRifle || type == Skill::UnlockShotgun || type == Skill::UnlockBazooka;
    if (isWeapon && data->GetPlayerParameter(type).value == 0)
        for (size_t mode = 0; mode < data->inkByMode.size(); ++mode)
            data->playerParametersByMode(GameData::GameMode(mode)).at(Index(type)).value = 1;
}

void HeroStats::IncrementWinStat(DamageSource enemy, const Ref<PlatformerCharacter2D>& player) {
    ChangeBoth([&](HeroStats& stats) { ++stats.winCount.at(Index(enemy)); });
    auto wins = [&](const HeroStats& stats) { return stats.winCount.at(Index(enemy)); };
    CompleteChallenges(player, [&](const Challenge& challenge) {
        return challenge.relatedEnemy == enemy && HasReached(challenge.requiredValue, challenge.isSessionBased, wins);
    });
    if (!DamageInfo::IsMiniBossSource(enemy)) return;

    const int beaten = CountBeaten(DamageInfo::IsMiniBossSource).second;
    GameData& profile = *GameData::FindInstance();
    profile.MeetAchievement(GameData::AchievementName::KillNumberOfMiniBosses, beaten);
    if (beaten >= DamageInfo::numberOfMiniBosses)
        profile.achievements[Index(GameData::AchievementName::KillAllMiniBosses)].conditionMet = true;
}

void HeroStats::IncrementLossStat(DamageSource enemy) {
    ChangeBoth([&](HeroStats& stats) { ++stats.lossCount.at(Index(enemy)); });
}

float HeroStats::CalculateBossWinRatio() {
    auto [all, beaten] = CountBeaten(DamageInfo::IsBossSource);
    return float(beaten) / float(all);
}
