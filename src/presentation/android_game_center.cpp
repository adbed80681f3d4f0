/*
 * Makes AndroidGameCenter known to the engine as a component.
 */
#include "presentation/android_game_center.h"
COMPONENT(AndroidGameCenter)
