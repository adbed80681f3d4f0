#include "npcs/death/death_window.h"

#include "coop/overlays/ui_coop_player_frame.h"
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "engine/ui/selectable.h"
#include "hero/platformer_character_2d.h"
#include "npcs/interactable_item.h"
#include "ui/gameplay_tools.h"
#include "ui/panels/pause_menu_panel.h"
#include "ui/ui_root.h"
#include "ui/widgets/ui_buttons.h"

// Opens the window for a hero who is about to die.
void DeathWindow::ShowFor(const Ref<PlatformerCharacter2D>& hero) {
    player = hero;
    displayedPlayerIndex = hero->playerIndex;
    PauseMenuPanel::GiveWay();
    Object().SetActive(true);
}

// Called when the window opens. Of the HUD, only health and ink are seen beside it.
void DeathWindow::Enabled() {
    InteractableItemUI::Enabled();
    GameplayTools::InGameUI(/*general=*/false, /*health=*/true, /*ink=*/true);
    InteractableItem::AssignUIControl(DisplayedHero());
}

// Called in each frame. If the dying hero's player leaves the game, the window closes without an answer. That is no
// refusal, so it isn't the ExitUI by which Death takes the hero.
void DeathWindow::Update() {
    const bool hasPlayerLeft = !SessionData::FindInstance()->TakesPart(player);
    if (hasPlayerLeft) return InteractableItemUI::ExitUI();
    acceptButton->interactable = IsOurs();
    InteractableItemUI::Update();
}

void DeathWindow::UpdateSwapButton(int swapButtonNumber) {
    buttons->DeactivateButton(buttons->LeftButtons.at(size_t(swapButtonNumber)));
}

// Shows whose window it is, as long as there are two heroes. A fallen friend counts, too.
void DeathWindow::UpdateCoopPlayerMarker() {
    const Ref<UICoopPlayerFrame> marker = UIRoot::Get()->GUICoopPlayerMarker;
    const bool areTwo = SessionData::FindInstance()->activePlayers.size() > 1;
    marker->Object().SetActive(areTwo);
    if (areTwo) marker->ChoosePlayer(displayedPlayerIndex);
}
COMPONENT(DeathWindow)
