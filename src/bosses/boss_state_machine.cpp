#include "bosses/boss_state_machine.h"
COMPONENT(BossStateMachine)
