#include "ui/pause_menu_panel.h"

#include "core/game_master.h"
#include "core/session_data.h"
#include "engine/ui/selectable.h"
#include "hero/platformer_character_2d.h"
#include "ui/gameplay_tools.h"
#include "ui/localized_text_label.h"
#include "ui/quit_panel.h"
#include "ui/ui_root.h"

COMPONENT(PauseMenuPanel)

void PauseMenuPanel::Created() {
    if (!layoutGroup) return;
    buttons = UIRoot::Get()->MainMenu()->ListButtons(*layoutGroup, screens);
    MainMenu::FixButtonsNavigation(buttons);
}

void PauseMenuPanel::Opened() {
    UIRoot::Get()->MainMenu()->ShowHowToSelect();
    HighlightFirstButton();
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

void PauseMenuPanel::Continue(bool unPause) {
    Ref<MainMenu> menu = UIRoot::Get()->MainMenu();
    menu->currentPanel = MainMenu::Panel::None;
    if (unPause) GameMaster::gm->UnPause();
    Object().SetActive(false);
    menu->Object().SetActive(false);
}

void PauseMenuPanel::QuitButton() {
    UIRoot::Get()->LoseProgressPanel()->saveBeforeQuit = false;
    LeaveTo(MainMenu::Panel::LoseProgress);
}

void PauseMenuPanel::LeaveTo(MainMenu::Panel where) {
    UIRoot::Get()->MainMenu()->GoToPanel(where, MainMenu::Panel::Pause, Object());
}
