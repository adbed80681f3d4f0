// What the hero is worth with its skills and items.
#include "core/run/session_data.h"
#include "hero/platformer_character_2d.h"
#include "hero/powers/granades.h"
#include "npcs/inventory.h"
#include "progression/skills/skillbox_button.h"

namespace {
// Notes a figure for the statistics pages, in the profile's table and in the run's.
void Note(StatsNames stat, int value) {
    GameData::FindInstance()->heroStats[stat] = value;
    Ref<SessionData> session = SessionData::FindInstance();
    if (session && !session->heroStats.statsValues.empty()) session->heroStats[stat] = value;
}
}

void GameData::ReturnPointsFromRemovedSkill(PlayerParameterType playerParameter) {
    PlayerParameter& removed = defaultPlayerParameters.at(Index(playerParameter));
    while (removed.value >= 1) {
        --removed.value;
        SpendSkillPoints(-removed.GetCurrentUpgradeCost()); // gives back what the level just taken away had cost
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
