/*
 * Drives the menu of a paused run. Its buttons either close it through Continue or go through
 * LeaveTo, which tells MainMenu the next panel and that Pause was the one left. A reset takes two
 * steps: ResetSession starts a fade, and ResetAction then clears the run and closes the menu.
 */
#include "ui/pause_menu_panel.h"

#include "coop/session_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/session_data.h"
#include "engine/ui/selectable.h"
#include "hero/platformer_character_2d.h"
#include "progression/tutorial_ui.h"
#include "ui/confirm_panel.h"
#include "ui/game_over_panel.h"
#include "ui/gameplay_tools.h"
#include "ui/localized_text_label.h"
#include "ui/quit_panel.h"
#include "ui/ui_root.h"
#include "world/world.h"

COMPONENT(PauseMenuPanel)

void PauseMenuPanel::Created() {
    // Without a layout group `buttons` stays empty.
    if (!layoutGroup) return;
    buttons = UIRoot::Get()->MainMenu()->ListButtons(*layoutGroup, screens);
    MainMenu::FixButtonsNavigation(buttons);
}

void PauseMenuPanel::Opened() {
    UIRoot::Get()->MainMenu()->ShowHowToSelect();
    HighlightFirstButton();
    // The label names what a press would do, so it must match the branch in CoopButton: in co-op
    // it offers to play alone.
    coopLabel->localizedKey = SessionData::FindInstance()->IsCoOp() ? "MainMenu.PlayAlone" : "MainMenu.MainPanel.Coop";
    coopLabel->UpdateText();
}

void PauseMenuPanel::CoopButton() {
    if (!SessionData::FindInstance()->IsCoOp()) return LeaveTo(MainMenu::Panel::AddPlayer);
    GameMaster::SetCoopActive(false, {}, false);
    Continue(true);
}

void PauseMenuPanel::HighlightFirstButton() {
    GameplayTools::HighlightFirstButton(Object());
}

void PauseMenuPanel::Update() {
    // The press that closes this menu is no jump.
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers)
        hero->blockUseInput = hero->blockJumpInput = true;
    if (GameMaster::GetButtonDown("Pause") || MainMenu::WasCancelPressed()) Continue(true);
}

// With false both menu objects are hidden, but UnPause isn't called; ResetAction closes the menu
// this way.
void PauseMenuPanel::Continue(bool unPause) {
    Ref<MainMenu> menu = UIRoot::Get()->MainMenu();
    menu->currentPanel = MainMenu::Panel::None;
    if (unPause) GameMaster::gm->UnPause();
    Object().SetActive(false);
    menu->Object().SetActive(false);
}

void PauseMenuPanel::QuitButton() {
    // Set before LeaveTo, so that the panel already has it when it opens.
    UIRoot::Get()->LoseProgressPanel()->saveBeforeQuit = false;
    LeaveTo(MainMenu::Panel::LoseProgress);
}

void PauseMenuPanel::ResetSession() {
    // The routine belongs to UIRoot, not to this panel, but it captures `this`, so the panel must
    // outlive the fade.
    UIRoot::Get()->StartRoutine(GameplayTools::FadeOutAndInvokeMethod([this] { ResetAction(); }, {0, 0, 0, 1}));
}

void PauseMenuPanel::ResetAction() {
    GameData& profile = *GameData::FindInstance();
    // Only the host announces the restart and cleans the profile's JSONs; what follows runs on a
    // guest, too.
    if (TorvexMultiplayer::IsHost()) {
        RestartGameMessage::Send();
        profile.CleanJsons();
    }
    GameOverPanel& gameOver = *UIRoot::Get()->GameOverPanel();
    gameOver.notEnoughInkForLevelUp = false;
    gameOver.InstantlyCalculateAllSkillPoints();
    if (profile.currentTutorialStep == int(TutorialUI::LinearTutorialStep::Map))
        profile.currentTutorialStep = int(TutorialUI::LinearTutorialStep::Initial);
    GameplayTools::CheckEpilogueDeaths();
    GameplayTools::CleanGame();
    GameplayTools::RestartGameCutScene(World::FindInstance()->startingWorldIndex, true);
    UIRoot::Get()->ConfirmPanel()->Object().SetActive(false);
    Continue(false);
}

void PauseMenuPanel::LeaveTo(MainMenu::Panel where) {
    UIRoot::Get()->MainMenu()->GoToPanel(where, MainMenu::Panel::Pause, Object());
}
