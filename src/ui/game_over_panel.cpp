/*
 * Runs the game-over screen. Opening it pauses the game and stores the data; either button then
 * starts a fade, and its action runs once the screen is covered. Both actions first turn ink into
 * levels, then close the panel and restart the run or go to the menu.
 */
#include "ui/game_over_panel.h"

#include "coop/torvex_multiplayer.h"
#include "core/game_data.h"
#include "core/game_master.h"
#include "engine/log.h"
#include "engine/random.h"
#include "engine/ui/text.h"
#include "ui/gameplay_tools.h"
#include "ui/localized_text_label.h"
#include "ui/ui_root.h"
#include "world/world.h"

namespace {
constexpr int kTitles = 3, kComments = 4;

// Starts on the root of the interface, because the panel hides itself meanwhile.
void BehindThePage(const Ref<GameOverPanel>& panel, void (GameOverPanel::*action)()) {
    // FadeOutAndInvokeMethod drops the action if another fade is running, so a click at that
    // moment changes nothing.
    UIRoot::Get()->StartRoutine(
        GameplayTools::FadeOutAndInvokeMethod([panel, action] { ((*panel).*action)(); }, {0, 0, 0, 1}));
}
}

void GameOverPanel::Enabled() {
    GameMaster::gm->SetGameState(GameMaster::GameState::GameOver);
    player = TorvexMultiplayer::GetLocalPlayer();
    notEnoughInkForLevelUp = false;
    GameMaster::gm->Pause(Object());
    GameplayTools::InGameUI(false, false, true);
    GameMaster::SetCursorVisible(true, false);
    titleText->text = LocalizedText(Join("GameOver.Title", Random(0, kTitles)));
    // The titles are numbered from 0 but the comments from 1, so both bounds move up by one.
    playerDeathComment->text = LocalizedText(Join("TextCloud.DeadTxt", Random(1, kComments + 1)));
    StartRoutine(GameplayTools::HighlightButtonNextFrame(playButton));
    GameData::FindInstance()->Store(false, false);
}

void GameOverPanel::PlayAgain() {
    BehindThePage(*this, &GameOverPanel::PlayAgainAction);
}
void GameOverPanel::QuitToMenu() {
    BehindThePage(*this, &GameOverPanel::QuitToMenuAction);
}

void GameOverPanel::PlayAgainAction() {
    InstantlyCalculateAllSkillPoints();
    GameplayTools::CleanGame();
    if (TorvexMultiplayer::IsHost()) GameData::CleanJsons();
    Object().SetActive(false);
    GameMaster::gm->UnPause();
    GameplayTools::InGameUI(true);
    GameMaster::SetCursorVisible(false, false);
    GameplayTools::RestartGameCutScene(World::FindInstance()->startingWorldIndex, true);
}

void GameOverPanel::QuitToMenuAction() {
    InstantlyCalculateAllSkillPoints();
    Object().SetActive(false);
    GameplayTools::QuitGameAndGotoMenu(false, true);
}

// Buys levels until CheckLevelUp refuses. If it agrees twice, at costs of 100 and 120, 250 ink
// ends as 30, with two more levels and two more skill points. The flag set at the end makes
// further calls do nothing until Enabled clears it.
void GameOverPanel::InstantlyCalculateAllSkillPoints() {
    Ref<GameData> data = GameData::FindInstance();
    while (!notEnoughInkForLevelUp && data->CheckLevelUp()) {
        data->ink() -= data->getCurrentLevelUpCost();
        data->playerHeroLevel() = CappedSum(data->playerHeroLevel(), 1);
        data->actualSkillPointCounter() = CappedSum(data->actualSkillPointCounter(), 1);
    }
    notEnoughInkForLevelUp = true;
}
COMPONENT(GameOverPanel)
