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

// From now on, what is won in one mode also counts in the other: both have the same counter.
void ShareWithEasy(ProfileSkills::ByMode<ProfileSkills::IntRef>& counters, Mode mode) {
    counters[Index(mode)] = counters[Index(Mode::Easy)];
}

// Returns the mode whose hero levels are bought with the ink that is won now. The modes of a single comic have no such
// levels, but share their ink with the easy mode, and so buy its levels.
size_t ModeOfHeroLevels(const ProfileSkills& skills) {
    const size_t mode = skills.ModeSlot();
    return ProfileSkills::IsSingleComicMode(Mode(mode)) ? Index(Mode::Easy) : mode;
}
}

// Each mode counts ink, hero levels and skill points, but some modes count them together.
ProfileSkills::ProfileSkills() {
    for (ByMode<IntRef>* counters : {&inkByMode, &playerHeroLevelByMode, &actualSkillPointCounterByMode}) {
        for (IntRef& counter : *counters) counter = std::make_shared<int>(0);
        ShareWithEasy(*counters, Mode::Normal);
    }
    ShareWithEasy(inkByMode, Mode::TimeShift);
    ShareWithEasy(inkByMode, Mode::RhythmBased);
}

// Makes the skills of all modes that don't share those of Easy and Normal.
void ProfileSkills::MakeParametersOfModes() {
    for (ParameterList& skills : ownParameters_) {
        skills = defaultPlayerParameters;                      // those of Easy and Normal
        for (PlayerParameter& skill : skills) skill.value = 0; // nothing is learnt yet
    }
    ParameterList& hardSkills = playerParametersByMode(Mode::Hard);
    for (const HardParameter& hard : kHardParameters) {
        hardSkills[Index(hard.type)].maxValue = hard.maxValue;
        hardSkills[Index(hard.type)].percentIncreasePerUpgrade = hard.percentIncreasePerUpgrade;
    }
    for (const GivenLevels& given : kGivenLevels) // some modes begin with levels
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

// Called for a loaded profile, which may have skills but no hero level. Since each level brings one skill point, it
// then gets as many levels as its skills have cost points.
void ProfileSkills::CheckInitializeHeroLevel() {
    const bool hasLevel = playerHeroLevel() != 0;
    if (hasLevel) return;
    int pointsSpent = 0;
    for (const PlayerParameter& skill : defaultPlayerParameters)
        pointsSpent += skill.GetSkillPointsUsedToUpgradeValue();
    playerHeroLevel() = pointsSpent;
}

// Returns how much ink leads from this hero level to the next one. Prices rise along a list, in the hard mode twice as
// fast. Levels beyond the list keep the last price.
int ProfileSkills::PriceOfHeroLevel(int level) const {
    const bool isHard = gameMode == GameMode::Hard;
    const int place = isHard ? CappedSum(level, level) : level;
    const size_t last = heroLevelCostList.size() - 1;
    return heroLevelCostList.at(std::min(size_t(std::max(0, place)), last));
}

bool ProfileSkills::HasInkForHeroLevel(size_t mode) const {
    const int price = PriceOfHeroLevel(*playerHeroLevelByMode[mode]);
    return price > 0 && *inkByMode[mode] >= price;
}

// Returns how many hero levels are bought at once: one, or all for which there is ink once they cost the same, beyond
// the list of prices. A player may have ink for very many of those.
int ProfileSkills::CountLevelsBoughtAtOnce(size_t mode) const {
    const int level = *playerHeroLevelByMode[mode];
    const bool doAllCostTheSame = level >= ssize(heroLevelCostList);
    return doAllCostTheSame ? *inkByMode[mode] / PriceOfHeroLevel(level) : 1;
}

// Called when there is ink for a hero level. Buys one, or several that cost the same. Each brings a skill point.
void ProfileSkills::BuyHeroLevels(size_t mode) {
    int& level = *playerHeroLevelByMode[mode];
    int& points = *actualSkillPointCounterByMode[mode];
    const int bought = CountLevelsBoughtAtOnce(mode);
    const int inkSpent = bought * PriceOfHeroLevel(level);
    *inkByMode[mode] -= inkSpent;
    level = CappedSum(level, bought);
    points = CappedSum(points, bought);
    HeroStats::IncrementStat(StatsNames::InkUsedForUpgrades, inkSpent);
}

// Called when a run ends: spends the ink on as many hero levels as it pays for, and returns how many.
int ProfileSkills::InstantlyCalculateAllSkillPoints() {
    const size_t mode = ModeOfHeroLevels(*this);
    const int levelBefore = *playerHeroLevelByMode[mode];
    while (HasInkForHeroLevel(mode)) BuyHeroLevels(mode);
    return *playerHeroLevelByMode[mode] - levelBefore;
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
