// What the hero is worth with its skills and items.
#include "core/run/session_data.h"
#include "hero/platformer_character_2d.h"
#include "hero/powers/granades.h"
#include "npcs/inventory.h"
#include "progression/skills/skillbox_button.h"

namespace {
// Notes a figure for the statistics pages, in the profile's table and in the run's.
void NoteStatistic(StatsNames stat, int value) {
    GameData::FindInstance()->heroStats[stat] = value;
    Ref<SessionData> session = SessionData::FindInstance();
    if (session && !session->heroStats.statsValues.empty()) session->heroStats[stat] = value;
}
}

// The game no longer has this skill. Whoever has learnt it gets back the points that it cost.
void GameData::ReturnPointsFromRemovedSkill(PlayerParameterType playerParameter) {
    PlayerParameter& removed = defaultPlayerParameters.at(Index(playerParameter));
    while (removed.value >= 1) {
        --removed.value;
        const int priceOfLostLevel = removed.GetCurrentUpgradeCost(); // it is the next one to buy again
        SpendSkillPoints(-priceOfLostLevel);                          // gives them back
    }
}

// Returns the chance in percent that this hero hits critically, and notes it for the statistics pages.
int GameData::CalculateBaseCriticalChance(const Ref<PlatformerCharacter2D>& player) {
    constexpr int kOfLevel = 5, kOfComboLevel = 3; // percent, the latter for each combo shield that the hero has
    const Inventory& items = *player->inventory;
    const int level = GetPlayerParameter(PlayerParameterType::CriticalChance).value;
    const int comboLevel = GetPlayerParameter(PlayerParameterType::ComboCriticalChance).value;
    const float missingHealth = 100 - SessionData::FindInstance()->GetHealthPercent(player);

    const float ofHero = items[Modifier::CriticalChance] + kOfLevel * float(level) +
                         items[Modifier::LowHpCritcalChanceBonus] * missingHealth / 100;
    const int ofComboShields = kOfComboLevel * comboLevel * player->comboShieldCounter;
    const int ofStreamVote = int(items[Modifier::StreamBonusCritical]); // a bonus that a stream's viewers have chosen
    const int chance = std::min(100, int(ofHero) + ofComboShields + ofStreamVote);
    NoteStatistic(StatsNames::CrticalChance, chance);
    return chance;
}

// Returns the factor by which this hero's critical hits are stronger, and notes it for the statistics pages.
float GameData::CalculateBaseCriticalDamage(const Ref<PlatformerCharacter2D>& player) {
    constexpr float kBase = 1.5f, kOfLevel = 0.1f;
    const Inventory& items = *player->inventory; // whose figures are percent
    const int level = GetPlayerParameter(PlayerParameterType::CriticalDamage).value;
    const float missingHealth = 100 - SessionData::FindInstance()->GetHealthPercent(player);

    const float factor = kBase + kOfLevel * float(level) + 0.01f * items[Modifier::CriticalDamage] +
                         items[Modifier::LowHpCriticalDamage] * missingHealth / 100 / 100;
    NoteStatistic(StatsNames::CriticalDamage, int(factor * 100));
    return factor;
}

// Returns how many grenades the hero can carry at most, not how many he has, and notes it for the statistics pages.
int GameData::GetCarriedGranades(const Ref<PlatformerCharacter2D>& player) {
    const int most = player->GetComponent<Granades>()->GetMaxCarriedGrenades();
    NoteStatistic(StatsNames::CarriedGrenades, most);
    return most;
}

void GameData::SetMaxHPInHeroStats() {
    heroStats[StatsNames::MaxHealth] = SessionData::FindInstance()->player->playerData.MaxHealth;
}
