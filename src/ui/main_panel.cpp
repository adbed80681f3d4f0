/*
 * Registers the title page as a component without behaviour of its own.
 */
#include "ui/main_panel.h"

COMPONENT(MainPanel)
