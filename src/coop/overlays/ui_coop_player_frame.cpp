#include "coop/overlays/ui_coop_player_frame.h"

#include "common/colors.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "ui/widgets/localized_text_label.h"

void UICoopPlayerFrame::ChoosePlayer(int playerIndex) {
    const auto nameOf = [](size_t index) {
        const std::string& name = SessionData::FindInstance()->players.at(index)->playerInfo.userName;
        return name.empty() ? LocalizedText(index == 0 ? "Coop.Hero1" : "Coop.Hero2") : EscapeTags(name);
    };
    player1Name->text = nameOf(0);
    player2Name->text = nameOf(1);
    if (playerIndex != 0 && playerIndex != 1) return;
    player1Frame->SetActive(playerIndex == 0);
    player2Frame->SetActive(playerIndex == 1);
    vignette->color = playerIndex == 0 ? CommonTools::player1CoopColor : CommonTools::player2CoopColor;
}
COMPONENT(UICoopPlayerFrame)
