/*
 * Only names AddPlayerPanel to the COMPONENT macro; no behaviour is defined here.
 */
#include "ui/add_player_panel.h"
COMPONENT(AddPlayerPanel)
