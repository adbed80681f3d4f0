/*
 * Contains just the COMPONENT line for the desk; no behaviour is defined here.
 */
#include "ui/desk_panel.h"
COMPONENT(DeskPanel)
