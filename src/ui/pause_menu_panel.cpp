#include "ui/pause_menu_panel.h"

COMPONENT(PauseMenuPanel)
