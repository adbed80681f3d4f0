#include "coop/lobby/lobbies_list_panel.h"

#include "coop/torvex_multiplayer.h"

void LobbiesListPanel::OnlineSessionJoined() {
    Object().SetActive(false);
    TorvexMultiplayer::Get()->SessionJoined();
}
COMPONENT(LobbiesListPanel)
