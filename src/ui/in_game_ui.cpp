#include "ui/in_game_ui.h"

#include "ui/health_bar.h"

COMPONENT(InGameUI)
COMPONENT(HealthBar)
