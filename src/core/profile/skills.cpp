// Hero levels are bought with ink and bring skill points; skill points buy levels of the upgrade parameters.
#include "core/profile/skills.h"

#include "coop/torvex_multiplayer.h"
#include "core/profile/game_data.h"
#include "core/start/build_version.h"

namespace {
using Mode = ProfileSkills::GameMode;
using Type = ProfileSkills::PlayerParameterType;

struct HardParameter {
    Type type;
    int maxValue;
    float percentIncreasePerUpgrade;
};
// In the hard mode skills start anew in every run, so there are fewer levels, each worth more.
constexpr HardParameter kHardParameters[] = {
    {Type::ReloadSpeed, 3, 15},      {Type::HealthPoints, 4, 25},     {Type::CriticalChance, 3, 15},
    {Type::InkPickupRange, 1, 50},   {Type::CriticalDamage, 3, 25},   {Type::ComboTime, 2, 25},
    {Type::InkLifeTime, 2, 25},      {Type::HealthDropChance, 3, 5},  {Type::ComboCriticalChance, 2, 10},
    {Type::ComboReloadSpeed, 2, 10}, {Type::Teleport, 1, 3},          {Type::ComboShieldTime, 2, 50},
    {Type::GrenadesCapacity, 1, 2},  {Type::GrenadesBonusInk, 1, 50}, {Type::GrenadesComboTime, 1, 50},
    {Type::ComboRegen, 1, 3},
};

constexpr Type kWeapons[] = {Type::UnlockSniperRifle, Type::UnlockShotgun, Type::UnlockBazooka};

struct GivenLevels {
    Mode mode;
    Type type;
    int value;
};
constexpr GivenLevels kGivenLevels[] = {
    {Mode::TimeShift, Type::ComboShield, 2},        {Mode::TimeShift, Type::ComboShieldTime, 1},
    {Mode::TimeShift, Type::Teleport, 2},           {Mode::RhythmBased, Type::HealthPoints, 10},
    {Mode::RhythmBased, Type::HealthDropChance, 5}, {Mode::RhythmBased, Type::Teleport, 2},
    {Mode::RhythmBased, Type::ComboShield, 2},      {Mode::RhythmBased, Type::ComboShieldTime, 2},
};

// The modes of a single comic have no hero level. Their ink buys levels of the easy mode.
size_t ModeWithHeroLevel(Mode mode) {
    return Index(ProfileSkills::IsSingleComicMode(mode) ? Mode::Easy : mode);
}
}

// Each mode has ink, hero levels and skill points. Where two modes share them, both hold the same counter, and what is
// won in one counts in the other: Easy and Normal share all three, and the modes of a single comic have the same ink.
ProfileSkills::ProfileSkills() {
    for (ByMode<IntRef>* counts : {&inkByMode, &playerHeroLevelByMode, &actualSkillPointCounterByMode})
        for (IntRef& count : *counts) count = std::make_shared<int>(0);

    constexpr size_t kEasy = Index(Mode::Easy), kNormal = Index(Mode::Normal);
    for (const Mode mode : {Mode::Normal, Mode::TimeShift, Mode::RhythmBased})
        inkByMode[Index(mode)] = inkByMode[kEasy];
    playerHeroLevelByMode[kNormal] = playerHeroLevelByMode[kEasy];
    actualSkillPointCounterByMode[kNormal] = actualSkillPointCounterByMode[kEasy];
}

// Makes the skills of the modes that have their own, which are all but Easy and Normal. Nothing is learnt yet but what
// some modes give from the beginning.
void ProfileSkills::MakeParametersOfModes() {
    for (ParameterList& list : ownParameters_) {
        list = defaultPlayerParameters;                              // the skills of Easy and Normal,
        for (PlayerParameter& parameter : list) parameter.value = 0; // without what is learnt there
    }
    for (const HardParameter& hard : kHardParameters) {
        PlayerParameter& parameter = playerParametersByMode(Mode::Hard)[Index(hard.type)];
        parameter.maxValue = hard.maxValue;
        parameter.percentIncreasePerUpgrade = hard.percentIncreasePerUpgrade;
    }
    for (const GivenLevels& given : kGivenLevels)
        playerParametersByMode(given.mode)[Index(given.type)].value = given.value;
}

// Returns the place in the lists by mode that counts now. A client plays with its host's values, which have their own.
size_t ProfileSkills::ModeSlot() const {
    return Index(TorvexMultiplayer::IsHost() ? gameMode : GameMode::OnlineMultiplayerClient);
}

ProfileSkills::ParameterList& ProfileSkills::playerParametersByMode(GameMode mode) {
    return mode <= GameMode::Normal ? defaultPlayerParameters : ownParameters_.at(Index(mode));
}

bool ProfileSkills::IsWeapon(PlayerParameterType skill) {
    return std::ranges::count(kWeapons, skill) > 0;
}

// Gives all modes the weapons that are unlocked in the easy one.
void ProfileSkills::ShareWeapons() {
    for (const Type weapon : kWeapons)
        for (size_t mode = 0; mode < inkByMode.size(); ++mode)
            playerParametersByMode(Mode(mode))[Index(weapon)].value = defaultPlayerParameters[Index(weapon)].value;
}

// Called for a profile that may have skills but no hero level. It then gets as many levels as all its skills, weapons
// among them, cost points in the current mode, since each level brings one.
void ProfileSkills::CheckInitializeHeroLevel() {
    int& level = playerHeroLevel();
    if (level != 0) return;
    for (const PlayerParameter& parameter : defaultPlayerParameters)
        level += parameter.GetSkillPointsUsedToUpgradeValue();
}

// Returns how much ink leads from level `after` to the next one. Prices rise along a list, in the hard mode twice as
// fast. Levels beyond the list keep the last price.
int ProfileSkills::PriceOfHeroLevel(int after) const {
    const bool isHard = gameMode == GameMode::Hard;
    const int place = isHard ? CappedSum(after, after) : after;
    const size_t last = heroLevelCostList.size() - 1;
    return heroLevelCostList.at(std::min(size_t(std::max(0, place)), last));
}

// Spends the ink of the played mode on hero levels, as many as it pays for, and returns how many those are. Each level
// brings a skill point. Called when a run ends; the page that shows the ink pouring only plays what has happened here.
int ProfileSkills::InstantlyCalculateAllSkillPoints() {
    const size_t mode = ModeWithHeroLevel(GameMode(ModeSlot()));
    int& inkLeft = *inkByMode[mode];
    int& level = *playerHeroLevelByMode[mode];
    int& points = *actualSkillPointCounterByMode[mode];
    const int levelBefore = level;

    int price = PriceOfHeroLevel(level);
    while (price > 0 && inkLeft >= price) {
        // A player may have ink for very many levels. Those beyond the list of prices all cost the same, so they are
        // bought at once.
        const bool isPriceFinal = level >= ssize(heroLevelCostList);
        const int bought = isPriceFinal ? inkLeft / price : 1;
        inkLeft -= bought * price;
        level = CappedSum(level, bought);
        points = CappedSum(points, bought);
        HeroStats::IncrementStat(StatsNames::InkUsedForUpgrades, bought * price);
        price = PriceOfHeroLevel(level);
    }
    return level - levelBefore;
}

// Returns the skill points that the next level costs in the current game mode: always one in the hard mode and at
// fairs. Else the price rises by `costUpgradeValue` after every `costUpgradeFrequency` levels, or never when that is 0.
int ProfileSkills::PlayerParameter::GetUpgradeCost(int fromLevel) const {
    const Ref<GameData> data = GameData::FindInstance();
    const bool isPriceFixed = data->gameMode == GameMode::Hard || data->BuildVersion()->isExpoBuild;
    if (isPriceFixed) return 1;
    const int timesRisen = costUpgradeFrequency == 0 ? 0 : fromLevel / costUpgradeFrequency;
    return firstLevelSkillPointCost + timesRisen * costUpgradeValue;
}

int ProfileSkills::PlayerParameter::GetSkillPointsUsedToUpgradeValue() const {
    int points = 0;
    for (int level = 0; level < value; ++level) points += GetUpgradeCost(level);
    return points;
}
