#include "ui/in_game_ui.h"

void InGameUI::ActiveMultiKillUi(int killedEnemies) {
    multiKillUiActive = true;
    RefreshMultiKillUi(killedEnemies);
}
void InGameUI::RefreshMultiKillUi(int) {
    multiKillUiActiveTime = 1;
}
COMPONENT(InGameUI)
