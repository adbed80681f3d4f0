#include "ui/boss_ui.h"
COMPONENT(BossUI)
