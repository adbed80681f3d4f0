/*
 * Checks the arithmetic of growth: what skills cost, which modes share ink, levels and skills, how
 * critical hits add up and how ink turns into hero levels. Most methods read the current gameMode
 * to choose the purse and the skill list, so each test sets the mode before it writes or reads.
 * The tables carry the expected numbers, and the rules can be worked out from them.
 */
#include "core/profile_fixture.h"

namespace {
using UpgradesTest = ProfileTest;

TEST_F(UpgradesTest, LevelsCostMoreInSteps) {
    struct Case {
        int first, step, frequency;
        std::vector<int> prices;
    };
    // The price is first + step * (level / frequency) in whole numbers: with 1, 1, 2 the third
    // level costs 1 + 1 * (2 / 2) = 2. A frequency of 0 means that the price never rises, and must
    // not be divided by.
    for (const Case& c : {Case{1, 1, 1, {1, 2, 3, 4}}, Case{1, 1, 2, {1, 1, 2, 2}}, Case{3, 2, 1, {3, 5, 7, 9}},
                          Case{4, 9, 0, {4, 4, 4, 4}}}) {
        GameData::PlayerParameter skill;
        skill.firstLevelSkillPointCost = c.first;
        skill.costUpgradeValue = c.step;
        skill.costUpgradeFrequency = c.frequency;
        data->gameMode = Mode::Normal;
        int all = 0;
        for (int level = 0; level < 4; ++level) {
            EXPECT_EQ(skill.GetUpgradeCost(level), c.prices[size_t(level)]) << c.first << c.step << c.frequency;
            all += c.prices[size_t(level)];
        }
        skill.value = 4;
        EXPECT_EQ(skill.GetSkillPointsUsedToUpgradeValue(), all);
        data->gameMode = Mode::Hard;
        // In Hard mode each level counts as one point, whatever the price table says.
        EXPECT_EQ(skill.GetSkillPointsUsedToUpgradeValue(), 4);
    }
}

TEST_F(UpgradesTest, ModesShareWhatTheyShouldAndNothingElse) {
    // For each mode the first one with the same purse, and the first one with the same level and skills.
    const int purse[] = {0, 0, 2, 3, 0, 0, 6}, growth[] = {0, 0, 2, 3, 4, 5, 6};
    for (int a = 0; a < 7; ++a)
        for (int b = 0; b < 7; ++b) {
            // Written in one mode and read in the other. Comparing with == also fails when two
            // modes share what they should keep apart.
            data->gameMode = Mode(a);
            data->ink() = 10 + a;
            data->playerHeroLevel() = 20 + a;
            data->actualSkillPointCounter() = 30 + a;
            data->GetPlayerParameter(Skill::ComboTime).value = 1;
            data->gameMode = Mode(b);
            EXPECT_EQ(data->ink() == 10 + a, purse[a] == purse[b]) << a << b;
            EXPECT_EQ(data->playerHeroLevel() == 20 + a, growth[a] == growth[b]) << a << b;
            EXPECT_EQ(data->actualSkillPointCounter() == 30 + a, growth[a] == growth[b]) << a << b;
            EXPECT_EQ(data->GetPlayerParameter(Skill::ComboTime).value == 1, growth[a] == growth[b]) << a << b;
            // Leftovers of this pair would look like sharing in the next one.
            for (int mode = 0; mode < 7; ++mode) {
                data->gameMode = Mode(mode);
                data->ink() = data->playerHeroLevel() = data->actualSkillPointCounter() = 0;
                data->GetPlayerParameter(Skill::ComboTime).value = 0;
            }
        }
}

TEST_F(UpgradesTest, HarderAndSpecialModesHaveSkillsOfTheirOwn) {
    auto skill = [&](Mode mode, Skill type) { return data->playerParametersByMode(mode).at(Index(type)); };
    EXPECT_EQ(skill(Mode::Hard, Skill::HealthPoints).maxValue, 4);
    EXPECT_EQ(skill(Mode::Harder, Skill::HealthPoints).maxValue, 10);
    // Some modes start with levels already given, while Easy starts from nothing.
    EXPECT_EQ(skill(Mode::TimeShift, Skill::Teleport).value, 2);
    EXPECT_EQ(skill(Mode::RhythmBased, Skill::HealthPoints).value, 10);
    EXPECT_EQ(skill(Mode::Easy, Skill::HealthPoints).value, 0);
}

TEST_F(UpgradesTest, CriticalHitsGrowWithSkillsItemsAndNeed) {
    struct Case {
        int skill, comboSkill, shields, health;
        float item, lowHealthItem, stream;
        int chance;
    };
    // A skill level gives 5 (2 * 5 + 25 = 35), a combo level gives 3 for each shield (2 * 3 * 3 =
    // 18), and the low health item grows with the health that is missing: 50 * 0.75 = 37.5, cut to
    // 37. Fractions are dropped one by one, so 0.9 and 0.9 make 0 and not 1. The sum ends at 100.
    for (const Case& c :
         {Case{0, 0, 0, 100, 0, 0, 0, 0}, Case{2, 0, 0, 100, 25, 0, 0, 35}, Case{0, 2, 3, 100, 0, 0, 0, 18},
          Case{0, 0, 0, 100, 0, 50, 0, 0}, Case{0, 0, 0, 25, 0, 50, 0, 37}, Case{0, 0, 0, 100, 0.9f, 0, 0.9f, 0},
          Case{10, 5, 9, 1, 90, 50, 20, 100}}) {
        data->GetPlayerParameter(Skill::CriticalChance).value = c.skill;
        data->GetPlayerParameter(Skill::ComboCriticalChance).value = c.comboSkill;
        hero->comboShieldCounter = c.shields;
        hero->playerData = {100, c.health};
        std::vector<float>& items = hero->inventory->modifiers;
        items[Index(Modifier::CriticalChance)] = c.item;
        items[Index(Modifier::LowHpCritcalChanceBonus)] = c.lowHealthItem;
        items[Index(Modifier::StreamBonusCritical)] = c.stream;
        EXPECT_EQ(data->CalculateBaseCriticalChance(hero), c.chance);
        // Computing the chance also notes it in the statistics of both the profile and the run.
        EXPECT_EQ(data->heroStats[StatsNames::CrticalChance], c.chance);
        EXPECT_EQ(session->heroStats[StatsNames::CrticalChance], c.chance);
    }
    data->GetPlayerParameter(Skill::CriticalDamage).value = 3;
    hero->inventory->modifiers[Index(Modifier::CriticalDamage)] = 50;
    hero->inventory->modifiers[Index(Modifier::LowHpCriticalDamage)] = 100;
    hero->playerData = {100, 50};
    // The base, 0.1 for each of three levels, the item's 50 percent, and half of the other item's
    // 100 because half the health is missing.
    EXPECT_FLOAT_EQ(data->CalculateBaseCriticalDamage(hero), 1.5f + 0.3f + 0.5f + 0.5f);
}

TEST_F(UpgradesTest, InkBuysHeroLevels) {
    struct Case {
        Mode mode;
        int level, ink, price, gain, left;
    };
    // In Easy the levels cost 100, 200 and then 300 each, so 620 buys three and leaves 20. In Hard
    // the second already costs 300. The last row spends 300 on two levels and the rest in steps of
    // 300, which leaves 200.
    for (const Case& c : {Case{Mode::Easy, 0, 99, 100, 0, 99}, Case{Mode::Easy, 0, 100, 100, 1, 0},
                          Case{Mode::Easy, 0, 620, 100, 3, 20}, Case{Mode::Easy, 7, 900, 300, 3, 0},
                          Case{Mode::Hard, 1, 200, 300, 0, 200}, Case{Mode::Hard, 0, 400, 100, 2, 0},
                          Case{Mode::Easy, 0, 2'000'000'000, 100, 6'666'667, 200}}) {
        data->gameMode = c.mode;
        data->playerHeroLevel() = c.level;
        data->ink() = c.ink;
        EXPECT_EQ(data->getCurrentLevelUpCost(), c.price);
        // Only asks: the level and the ink must be untouched for the purchase that follows.
        EXPECT_EQ(data->CheckLevelUp(), c.ink >= c.price);
        EXPECT_EQ(data->InstantlyCalculateAllSkillPoints(), c.gain);
        EXPECT_EQ(data->playerHeroLevel(), c.level + c.gain);
        EXPECT_EQ(data->ink(), c.left);
    }
    // A price of 0 would never use up the ink, so nothing may be bought.
    data->heroLevelCostList = {0};
    EXPECT_EQ(data->InstantlyCalculateAllSkillPoints(), 0);
}

TEST_F(UpgradesTest, PointsOfARemovedSkillComeBack) {
    data->defaultPlayerParameters[Index(Skill::ComboRegen)].value = 3;
    data->heroStats[StatsNames::UsedSkillPoints] = 10;
    data->ReturnPointsFromRemovedSkill(Skill::ComboRegen);
    // The three levels cost 1, 2 and 3. These 6 points come back and leave the count of used ones,
    // 10 - 6 = 4.
    EXPECT_EQ(data->actualSkillPointCounter(), 1 + 2 + 3);
    EXPECT_EQ(data->heroStats[StatsNames::UsedSkillPoints], 4);
    EXPECT_EQ(data->GetPlayerParameter(Skill::ComboRegen).value, 0);
}

// An old profile can have skills but no hero level.
TEST_F(UpgradesTest, AMissingHeroLevelFollowsFromTheSkills) {
    data->defaultPlayerParameters[Index(Skill::ComboTime)].value = 2;
    data->defaultPlayerParameters[Index(Skill::Teleport)].value = 1;
    data->CheckInitializeHeroLevel();
    // The level equals the points spent: 1 + 2 for two levels of one skill and 1 for the other.
    EXPECT_EQ(data->playerHeroLevel(), 1 + 2 + 1);
    data->defaultPlayerParameters[Index(Skill::Teleport)].value = 5;
    // The level is no longer missing, so the raised skill must not change it.
    data->CheckInitializeHeroLevel();
    EXPECT_EQ(data->playerHeroLevel(), 4);
}
}
