#include "ui/game_over_panel.h"

#include "core/game_data.h"

void GameOverPanel::InstantlyCalculateAllSkillPoints() {
    Ref<GameData> data = GameData::FindInstance();
    while (!notEnoughInkForLevelUp && data->CheckLevelUp()) {
        data->ink() -= data->getCurrentLevelUpCost();
        ++data->playerHeroLevel();
        ++data->actualSkillPointCounter();
    }
    notEnoughInkForLevelUp = true;
}
COMPONENT(GameOverPanel)
