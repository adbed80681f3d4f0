#pragma once
#include "common/types/damage_source.h"
#include "common/types/stats_names.h"

class PlatformerCharacter2D;

// A table of statistics. There are two: the profile's, with lifetime totals and records, and the run's. The static
// functions count in both, and complete the challenges and achievements that the new value meets.
class HeroStats {
public:
    std::vector<int> statsValues;         // by StatsNames; empty until the first run of a program start
    std::vector<int> winCount, lossCount; // by DamageSource
    StatsNames stat = StatsNames::None;
    double timePlayed = 0; // seconds; counted only in the profile's table
    FIELDS(statsValues, winCount, lossCount, stat, timePlayed)

    void Initialize();
    void ExpectWhole() const; // throws when a record has left the lists with other lengths
    int& operator[](StatsNames name) { return statsValues.at(Index(name)); }
    int operator[](StatsNames name) const { return statsValues.at(Index(name)); }
    int WinsOver(DamageSource enemy) const { return Index(enemy) < winCount.size() ? winCount[Index(enemy)] : 0; }
    int GetEnemiesKilles() const { return (*this)[StatsNames::EnemiesKilled]; }
    int GetInkCollected() const { return (*this)[StatsNames::InkCollected]; }
    int GetMaxCombo() const { return (*this)[StatsNames::MaxCombo]; }
    int GetDeaths() const { return (*this)[StatsNames::Deaths]; }
    int GetPagesCompleted() const { return (*this)[StatsNames::PagesCompleted]; }
    int GetPortalsOpened() const { return (*this)[StatsNames::PortalsOpened]; }
    int GetGranadesUsed() const { return (*this)[StatsNames::GrenadesUsed]; }
    int GetMaxComboAnyDifficulty() const { return (*this)[StatsNames::MaxComboAnyDifficulty]; }
    int GetCalculatedVanishedInk() const { return (*this)[StatsNames::InkDropped] - GetInkCollected(); }
    void CalculateMaxCombo(int actualCombo);
    void OverrideValues(const HeroStats& other);

    // The values that the statistics pages show for a hero. Each getter also writes its value into the table.
    int GetHealth() const;
    int GetActualHealth(const Ref<PlatformerCharacter2D>& hero) const;
    int GetBaseCritical(const Ref<PlatformerCharacter2D>& hero) const;    // percent
    float GetCritcalDamage(const Ref<PlatformerCharacter2D>& hero) const; // percent
    int GetMaxCarriedGrenades(const Ref<PlatformerCharacter2D>& hero) const;
    int GetArmor(const Ref<PlatformerCharacter2D>& hero) const;
    int GetTotalArmor(const Ref<PlatformerCharacter2D>& hero) const;

    // Adds `value` to the statistic, or sets it with `overrideStatValue`. `player` is the hero who earned it, if that
    // matters.
    static void IncrementStat(StatsNames stat, int value, bool overrideStatValue = false,
                              const Ref<PlatformerCharacter2D>& player = {});
    static void IncrementStat(StatsNames stat, const Ref<PlatformerCharacter2D>& player, int value) {
        IncrementStat(stat, value, false, player);
    }
    static void DecrementStat(StatsNames stat); // by one, never below 0
    static void CleanStatValue(StatsNames stat);
    static void CheckChallengesAchievements(StatsNames stat, const Ref<PlatformerCharacter2D>& player);
    // `index` is into GameData::challenges.
    static void CompleteChallenge(int index, const Ref<PlatformerCharacter2D>& challengedPlayer);
    static void IncrementWinStat(DamageSource enemy, const Ref<PlatformerCharacter2D>& player);
    static void IncrementLossStat(DamageSource enemy);
    static float CalculateBossWinRatio(); // the share of all boss kinds that were ever beaten
};
