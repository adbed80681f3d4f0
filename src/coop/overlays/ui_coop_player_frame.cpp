#include "coop/overlays/ui_coop_player_frame.h"

#include "common/colors.h"
#include "coop/overlays/player_name.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"

// Both players see from the frame and its colour whose window this is.
void UICoopPlayerFrame::ChoosePlayer(int playerIndex) {
    player1Name->text = PlayerName(0);
    player2Name->text = PlayerName(1);
    if (playerIndex != 0 && playerIndex != 1) return;
    player1Frame->SetActive(playerIndex == 0);
    player2Frame->SetActive(playerIndex == 1);
    vignette->color = playerIndex == 0 ? CommonTools::player1CoopColor : CommonTools::player2CoopColor;
}
COMPONENT(UICoopPlayerFrame)
