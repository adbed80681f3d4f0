#include "ui/in_game_ui.h"

COMPONENT(InGameUI)
