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
}

ProfileSkills::ProfileSkills() {
    // Ink is one purse for all modes but the two hard ones, and a guest holds its host's; level and skill points are
    // shared by Easy and Normal only.
    for (size_t mode = 0; mode < inkByMode.size(); ++mode) {
        bool ownInk = mode == 0 || Mode(mode) == Mode::Hard || Mode(mode) == Mode::Harder ||
                      Mode(mode) == Mode::OnlineMultiplayerClient;
        bool ownLevel = Mode(mode) != Mode::Normal;
        inkByMode[mode] = ownInk ? std::make_shared<int>(0) : inkByMode[0];
        playerHeroLevelByMode[mode] = ownLevel ? std::make_shared<int>(0) : playerHeroLevelByMode[0];
        actualSkillPointCounterByMode[mode] = ownLevel ? std::make_shared<int>(0) : actualSkillPointCounterByMode[0];
    }
}

void ProfileSkills::MakeParametersOfModes() {
    for (ParameterList& list : ownParameters_) {
        list = defaultPlayerParameters;
        for (PlayerParameter& parameter : list) parameter.value = 0;
    }
    for (const HardParameter& hard : kHardParameters) {
        PlayerParameter& parameter = playerParametersByMode(Mode::Hard)[Index(hard.type)];
        parameter.maxValue = hard.maxValue;
        parameter.percentIncreasePerUpgrade = hard.percentIncreasePerUpgrade;
    }
    for (const GivenLevels& given : kGivenLevels)
        playerParametersByMode(given.mode)[Index(given.type)].value = given.value;
}

size_t ProfileSkills::ModeSlot() const {
    return Index(TorvexMultiplayer::IsHost() ? gameMode : GameMode::OnlineMultiplayerClient);
}

ProfileSkills::ParameterList& ProfileSkills::playerParametersByMode(GameMode mode) {
    return mode <= GameMode::Normal ? defaultPlayerParameters : ownParameters_.at(Index(mode));
}

bool ProfileSkills::IsWeapon(PlayerParameterType skill) {
    return skill == Type::UnlockSniperRifle || skill == Type::UnlockShotgun || skill == Type::UnlockBazooka;
}

void ProfileSkills::ShareWeapons() {
    for (size_t skill = 0; skill < defaultPlayerParameters.size(); ++skill)
        for (size_t mode = 0; IsWeapon(Type(skill)) && mode < inkByMode.size(); ++mode)
            playerParametersByMode(Mode(mode))[skill].value = defaultPlayerParameters[skill].value;
}

void ProfileSkills::CheckInitializeHeroLevel() {
    if (playerHeroLevel() != 0) return;
    for (const PlayerParameter& parameter : defaultPlayerParameters)
        playerHeroLevel() += parameter.GetSkillPointsUsedToUpgradeValue();
}

// Levels beyond the list keep the last price.
int ProfileSkills::PriceOfHeroLevel(int after) const {
    const int place = std::max(0, gameMode == GameMode::Hard ? CappedSum(after, after) : after);
    return heroLevelCostList.at(std::min(size_t(place), heroLevelCostList.size() - 1));
}

int ProfileSkills::InstantlyCalculateAllSkillPoints() {
    // The modes of a single comic have no hero level: their ink buys levels of the easy mode.
    const size_t slot = IsSingleComicMode(GameMode(ModeSlot())) ? Index(GameMode::Easy) : ModeSlot();
    int &left = *inkByMode[slot], &level = *playerHeroLevelByMode[slot], &points = *actualSkillPointCounterByMode[slot];
    const int before = level;
    for (int price = PriceOfHeroLevel(level); price > 0 && left >= price; price = PriceOfHeroLevel(level)) {
        const bool isLastPrice = level >= ssize(heroLevelCostList);
        const int levels = isLastPrice ? left / price : 1;
        left -= levels * price;
        level = CappedSum(level, levels);
        points = CappedSum(points, levels);
        HeroStats::IncrementStat(StatsNames::InkUsedForUpgrades, levels * price);
    }
    return level - before;
}

int ProfileSkills::PlayerParameter::GetUpgradeCost(int fromLevel) const {
    Ref<GameData> data = GameData::FindInstance();
    if (data->gameMode == GameMode::Hard || data->BuildVersion()->isExpoBuild) return 1;
    int steps = costUpgradeFrequency == 0 ? 0 : fromLevel / costUpgradeFrequency;
    return firstLevelSkillPointCost + steps * costUpgradeValue;
}

int ProfileSkills::PlayerParameter::GetSkillPointsUsedToUpgradeValue() const {
    int points = 0;
    for (int level = 0; level < value; ++level) points += GetUpgradeCost(level);
    return points;
}
