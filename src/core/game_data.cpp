#include "core/game_data.h"

#include "engine/scenes/scene.h"

namespace {
// The i-th record is named after the i-th member of its enum; those names are in save files and texts.
template <class Names, class List> void NameRecords(List& list) {
    for (size_t i = 0; i < list.size(); ++i) list[i].name = NameOf(Names(i));
}
}

GameData::GameData() {
    NameRecords<PlayerParameterType>(defaultPlayerParameters);
    NameRecords<ChallengeType>(challenges);
    NameRecords<AchievementName>(achievements);
    NameRecords<PlayerCustomizableType>(playerCustomizables);
    NameRecords<PlayerColorType>(playerCustomColors);

    // Ink is one purse for all modes but the two hard ones; level and skill points are shared by Easy and Normal only.
    for (size_t mode = 0; mode < inkByMode.size(); ++mode) {
        bool hard = GameMode(mode) == GameMode::Hard || GameMode(mode) == GameMode::Harder;
        bool first = mode == 0, normal = GameMode(mode) == GameMode::Normal;
        inkByMode[mode] = first || hard ? std::make_shared<int>(0) : inkByMode[0];
        playerHeroLevelByMode[mode] = normal ? playerHeroLevelByMode[0] : std::make_shared<int>(0);
        actualSkillPointCounterByMode[mode] = normal ? actualSkillPointCounterByMode[0] : std::make_shared<int>(0);
    }
}

Ref<GameData> GameData::FindInstance() {
    if (!instance) instance = FindFirst<GameData>(Inactive::Include);
    return instance;
}
