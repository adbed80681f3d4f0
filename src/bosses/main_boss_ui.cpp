/*
 * Applies COMPONENT to a class whose single flag needs no method bodies.
 */
#include "bosses/main_boss_ui.h"

COMPONENT(MainBossUI)
