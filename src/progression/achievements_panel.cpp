/*
 * Registers the panel as a component; its class body is in the header.
 */
#include "progression/achievements_panel.h"
COMPONENT(AchievementsPanel)
