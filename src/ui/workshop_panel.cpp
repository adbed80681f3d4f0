/*
 * Registers the panel, which holds only a reference, as a component.
 */
#include "ui/workshop_panel.h"

COMPONENT(WorkshopPanel)
