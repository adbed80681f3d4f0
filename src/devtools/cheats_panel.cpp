#include "devtools/cheats_panel.h"

COMPONENT(CheatsPanel)
