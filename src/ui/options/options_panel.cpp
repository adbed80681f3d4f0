#include "ui/options/options_panel.h"

COMPONENT(OptionsPanel)
