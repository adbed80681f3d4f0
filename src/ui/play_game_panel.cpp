/*
 * Registers PlayGamePanel, whose only own data is a comic's number.
 */
#include "ui/play_game_panel.h"
COMPONENT(PlayGamePanel)
