#include "coop/lobby/lobbies_list_panel.h"
COMPONENT(LobbiesListPanel)
