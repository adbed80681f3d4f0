// What the hero is worth with its skills and items.
#include "core/run/session_data.h"
#include "hero/platformer_character_2d.h"
#include "hero/powers/granades.h"
#include "npcs/inventory.h"
#include "progression/skills/skillbox_button.h"

namespace {
float MissingHealthPercent(const Ref<PlatformerCharacter2D>& hero) {
    return 100 - SessionData::FindInstance()->GetHealthPercent(hero);
}

// Returns the percent that a hero's skill and items bring, some of them only when he has little health.
int CriticalChanceOfHero(GameData& data, const Ref<PlatformerCharacter2D>& hero) {
    constexpr float kOfSkillLevel = 5;
    const Inventory& items = *hero->inventory; // whose figures are percent
    const int level = data.GetPlayerParameter(GameData::PlayerParameterType::CriticalChance).value;
    const float ofLowHealth = items[Modifier::LowHpCritcalChanceBonus] * MissingHealthPercent(hero) / 100;
    return int(items[Modifier::CriticalChance] + kOfSkillLevel * float(level) + ofLowHealth);
}

// Returns the percent that a hero has for the shields which his combo has brought him.
int CriticalChanceOfCombo(GameData& data, const PlatformerCharacter2D& hero) {
    constexpr int kOfSkillLevel = 3;
    const int level = data.GetPlayerParameter(GameData::PlayerParameterType::ComboCriticalChance).value;
    return kOfSkillLevel * level * hero.comboShieldCounter;
}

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
    const bool isLearnt = removed.value > 0;
    if (!isLearnt) return;
    const int pointsSpent = removed.GetSkillPointsUsedToUpgradeValue();
    removed.value = 0;
    SpendSkillPoints(-pointsSpent); // gives them back
}

// Returns the chance in percent that this hero hits critically, and notes it for the statistics pages.
int GameData::CalculateBaseCriticalChance(const Ref<PlatformerCharacter2D>& player) {
    const int ofStreamVote = int((*player->inventory)[Modifier::StreamBonusCritical]); // chosen by a stream's viewers
    const int sum = CriticalChanceOfHero(*this, player) + CriticalChanceOfCombo(*this, *player) + ofStreamVote;
    const int chance = std::min(100, sum);
    NoteStatistic(StatsNames::CrticalChance, chance);
    return chance;
}

// Returns the factor by which this hero's critical hits are stronger, and notes it for the statistics pages.
float GameData::CalculateBaseCriticalDamage(const Ref<PlatformerCharacter2D>& player) {
    const Inventory& items = *player->inventory; // whose figures are percent
    const int level = GetPlayerParameter(PlayerParameterType::CriticalDamage).value;

    const float ofLowHealth = items[Modifier::LowHpCriticalDamage] * MissingHealthPercent(player) / 100 / 100;
    const float factor = 1.5f + 0.1f * float(level) + 0.01f * items[Modifier::CriticalDamage] + ofLowHealth;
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
