/*
 * Chooses the label for a player: his own name with its tags escaped, or a localized text while
 * that name is empty.
 */
#include "coop/overlays/player_name.h"

#include "core/run/session_data.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "ui/widgets/localized_text_label.h"

std::string PlayerName(int playerIndex) {
    const std::string& name = SessionData::FindInstance()->players.at(size_t(playerIndex))->playerInfo.userName;
    return name.empty() ? LocalizedText(playerIndex == 0 ? "Coop.Hero1" : "Coop.Hero2") : EscapeTags(name);
}
