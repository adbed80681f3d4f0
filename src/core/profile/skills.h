#pragma once
#include "engine/data/fields.h"

#include <memory>

// The profile's game modes, and what the player has bought in them: hero levels with ink, skills with the points that
// those bring.
struct ProfileSkills {
    // OnlineMultiplayerClient cannot be chosen: it is the slot used while this device is an online client.
    CLASS_ENUM(GameMode, Easy, Normal, Hard, Harder, TimeShift, RhythmBased, OnlineMultiplayerClient, NumModes)
    CLASS_ENUM(TypeOfSkillUpgrade, Percent, Numerical, Text, None, Enable, Size, Level, JustNumber)
    CLASS_ENUM(PlayerParameterType, ReloadSpeed, HealthPoints, CriticalChance, InkPickupRange, CriticalDamage,
               ComboTime, InkLifeTime, HealthDropChance, SeeHidden, ComboCriticalChance, ComboReloadSpeed, ComboShield,
               Teleport, ComboShieldTime, StompComboTime, DetectBosses, UnlockSniperRifle, UnlockShotgun,
               UnlockIncendiaryGranade, GrenadesCapacity, GrenadesBonusInk, GrenadesComboTime, GranadesOnNextWorld,
               GranadesOnPackage, ComboGrenades, SuperGrenade, ArmorDurability, PotionsDrinker, ComboRegen,
               SuperPowerCooldown, SuperPowerBonusInk, SuperPowerAfterEffect, SuperPowerBonusHealth,
               GranadesDropFromEnemies, UnlockBazooka, MultiKillComboTime, SuperPowerUsages, ComboShieldInkRange,
               ComboShieldGrenadePower, ArmorRepairOnNewPage, SuperPowerShield, StompStunShockwave,
               EnemiesInRoomCounter, InstantMeleeKillFrozenEnemies, MeleeDamage, KickFrozenEnemies,
               SuperPowerRefreshCombo, BossHealthDrops, TemporaryInvulnerability, NumParameters)

    struct PlayerParameter {
        std::string name;
        int value = 0; // levels bought
        int baseUpgradeCost = 0;
        float percentIncreasePerUpgrade = 0;
        int maxValue = 0;
        int CostPercentIncreastePerUpgrade = 2;
        int startValue = 0; // what the skill screen counts from
        int firstLevelSkillPointCost = 1, costUpgradeValue = 1, costUpgradeFrequency = 1;
        TypeOfSkillUpgrade typeOfSkillUpgrade = TypeOfSkillUpgrade::Percent;
        FIELDS(name, value, baseUpgradeCost, percentIncreasePerUpgrade, maxValue, CostPercentIncreastePerUpgrade,
               startValue, firstLevelSkillPointCost, costUpgradeValue, costUpgradeFrequency, typeOfSkillUpgrade)

        int GetUpgradeCost(int fromLevel) const; // the skill points that the next level costs
        int GetCurrentUpgradeCost() const { return GetUpgradeCost(value); }
        int GetSkillPointsUsedToUpgradeValue() const;
        // Returns the factor of the levels bought. Pass 1 to preview the next level.
        float GetModifier(int getForNextLevel) const {
            return percentIncreasePerUpgrade / 100 * float(value + getForNextLevel) + 1;
        }
        bool CheckMaxValue() const { return value >= maxValue; }
    };
    using ParameterList = std::array<PlayerParameter, Index(PlayerParameterType::NumParameters)>; // by type

    template <class T> using ByMode = std::array<T, Index(GameMode::NumModes)>;
    using IntRef = std::shared_ptr<int>; // several modes may share one value

    GameMode gameMode = GameMode::Easy, gameModeSetBeforeJoiningOnlineSession = GameMode::Easy;
    std::vector<int> heroLevelCostList; // ink
    ByMode<IntRef> inkByMode, playerHeroLevelByMode, actualSkillPointCounterByMode;
    ParameterList defaultPlayerParameters; // also the live list of Easy and Normal
    ParameterList forSavePlayerHardParameters, currentlySelectedModePlayerParameters; // used when a run is saved
    std::vector<PlayerParameterType> ParametersUpgradedThisSession;

    ProfileSkills();

    // An online client uses the last slot of every list by mode, whatever its own mode is.
    size_t ModeSlot() const;
    int& ink() const { return *inkByMode.at(ModeSlot()); }
    int& playerHeroLevel() const { return *playerHeroLevelByMode.at(ModeSlot()); }
    int& actualSkillPointCounter() const { return *actualSkillPointCounterByMode.at(ModeSlot()); }
    bool IsSingleComicMode() const { return IsSingleComicMode(gameMode); }
    static bool IsSingleComicMode(GameMode mode) {
        return mode == GameMode::TimeShift || mode == GameMode::RhythmBased;
    }
    static bool IsModeAvailableInCoOp(GameMode mode) { return mode != GameMode::TimeShift; }

    ParameterList& playerParametersByMode(GameMode mode);
    ParameterList& playerParameters() { return playerParametersByMode(GameMode(ModeSlot())); }
    PlayerParameter& GetPlayerParameter(PlayerParameterType type) { return playerParameters().at(Index(type)); }
    int PriceOfHeroLevel(int level) const; // the ink that leads from that level to the next
    int getCurrentLevelUpCost() const { return PriceOfHeroLevel(playerHeroLevel()); }
    bool CheckLevelUp() const { return ink() >= getCurrentLevelUpCost(); }
    int InstantlyCalculateAllSkillPoints(); // buys hero levels with the run's ink, and returns how many

    void CheckInitializeHeroLevel(); // repairs it after a load

    // A weapon that is unlocked in one mode is in all.
    static bool IsWeapon(PlayerParameterType skill);
    void ShareWeapons();

protected:
    void MakeParametersOfModes(); // from the default ones

private:
    bool HasInkForHeroLevel(size_t mode) const;
    int CountLevelsBoughtAtOnce(size_t mode) const;
    void BuyHeroLevels(size_t mode);

    ByMode<ParameterList> ownParameters_; // for the modes with skills of their own
};
