/*
 * Ties pause and cursor to a panel's object being switched on or off, so closing it takes no more
 * than SetActive.
 */
#include "devtools/developer_panel.h"

#include "core/game_master.h"

void DeveloperPanel::ClosePanel() {
    Object().SetActive(false);
}

void DeveloperPanel::SwitchTo(Component& other) {
    // This panel goes first, because its Disabled hides the cursor and the other's Enabled must
    // show it again.
    Object().SetActive(false);
    other.Object().SetActive(true);
}

void DeveloperPanel::Enabled() {
    GameMaster::gm->Pause(Object());
    GameMaster::SetCursorVisible(true);
}

void DeveloperPanel::Update() {
    if (GameMaster::GetButtonDown("Cancel") || Input::WasPressed(Key::Escape)) ClosePanel();
}

void DeveloperPanel::Disabled() {
    GameMaster::SetCursorVisible(false);
}
COMPONENT(DeveloperPanel)
