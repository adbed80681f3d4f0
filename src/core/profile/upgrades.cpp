// Hero levels are bought with ink and bring skill points; skill points buy levels of the upgrade parameters.
#include "core/run/session_data.h"
#include "core/start/build_version.h"
#include "engine/log.h"
#include "hero/platformer_character_2d.h"
#include "hero/powers/granades.h"
#include "npcs/inventory.h"

namespace {
// A figure that the statistics pages show, noted in the profile's table and in the run's.
void Note(StatsNames stat, int value) {
    GameData::FindInstance()->heroStats[stat] = value;
    Ref<SessionData> session = SessionData::FindInstance();
    if (session && !session->heroStats.statsValues.empty()) session->heroStats[stat] = value;
}
}

int GameData::PlayerParameter::GetUpgradeCost(int fromLevel) const {
    Ref<GameData> data = GameData::FindInstance();
    if (data->gameMode == GameMode::Hard || data->BuildVersion()->isExpoBuild) return 1;
    int steps = costUpgradeFrequency == 0 ? 0 : fromLevel / costUpgradeFrequency;
    return firstLevelSkillPointCost + steps * costUpgradeValue;
}

int GameData::PlayerParameter::GetSkillPointsUsedToUpgradeValue() const {
    int points = 0;
    for (int level = 0; level < value; ++level) points += GetUpgradeCost(level);
    return points;
}

void GameData::ReturnPointsFromRemovedSkill(PlayerParameterType playerParameter) {
    PlayerParameter& removed = defaultPlayerParameters.at(Index(playerParameter));
    Ref<SessionData> session = SessionData::FindInstance();
    while (removed.value >= 1) {
        --removed.value;
        int points = removed.GetCurrentUpgradeCost(); // what the level just taken away had cost
        actualSkillPointCounter() = CappedSum(actualSkillPointCounter(), points);
        heroStats[StatsNames::UsedSkillPoints] -= points;
        if (session && !session->heroStats.statsValues.empty())
            session->heroStats[StatsNames::UsedSkillPoints] -= points;
    }
}

int GameData::CalculateBaseCriticalChance(const Ref<PlatformerCharacter2D>& player) {
    const Inventory& items = *player->inventory;
    int level = GetPlayerParameter(PlayerParameterType::CriticalChance).value;
    int comboLevel = GetPlayerParameter(PlayerParameterType::ComboCriticalChance).value;
    float missingHealth = 100 - SessionData::FindInstance()->GetHealthPercent(player);

    float steady = items[Modifier::CriticalChance] + 5 * float(level) +
                   items[Modifier::LowHpCritcalChanceBonus] * missingHealth / 100;
    int chance = 3 * comboLevel * player->comboShieldCounter + int(steady) + int(items[Modifier::StreamBonusCritical]);
    chance = std::min(100, chance);
    Note(StatsNames::CrticalChance, chance);
    return chance;
}

float GameData::CalculateBaseCriticalDamage(const Ref<PlatformerCharacter2D>& player) {
    const Inventory& items = *player->inventory;
    int level = GetPlayerParameter(PlayerParameterType::CriticalDamage).value;
    float missingHealth = 100 - SessionData::FindInstance()->GetHealthPercent(player);

    float factor = 1.5f + 0.1f * float(level) + 0.01f * items[Modifier::CriticalDamage] +
                   items[Modifier::LowHpCriticalDamage] * missingHealth / 100 / 100;
    Note(StatsNames::CriticalDamage, int(factor * 100));
    return factor;
}

int GameData::GetCarriedGranades(const Ref<PlatformerCharacter2D>& player) {
    int most = player->GetComponent<Granades>()->GetMaxCarriedGrenades();
    Note(StatsNames::CarriedGrenades, most);
    return most;
}

void GameData::SetMaxHPInHeroStats() {
    heroStats[StatsNames::MaxHealth] = SessionData::FindInstance()->player->playerData.MaxHealth;
}

namespace {
// Levels beyond the list keep the last price.
int PriceOfLevel(const std::vector<int>& prices, int level) {
    return prices.at(std::min(size_t(std::max(0, level)), prices.size() - 1));
}
}

int GameData::getCurrentLevelUpCost() const {
    const int level = playerHeroLevel();
    return PriceOfLevel(heroLevelCostList, gameMode == GameMode::Hard ? CappedSum(level, level) : level);
}

int GameData::CalculateLevelsGain() const {
    int levels = 0, price = 0;
    for (int left = ink(); left >= (price = PriceOfLevel(heroLevelCostList, CappedSum(playerHeroLevel(), levels)));
         left -= price)
        ++levels;
    return levels;
}
