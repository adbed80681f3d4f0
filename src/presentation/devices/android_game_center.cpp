#include "presentation/devices/android_game_center.h"
COMPONENT(AndroidGameCenter)
