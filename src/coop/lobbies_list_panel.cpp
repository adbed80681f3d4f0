/*
 * Registers the panel as a component; its class has no methods.
 */
#include "coop/lobbies_list_panel.h"
COMPONENT(LobbiesListPanel)
