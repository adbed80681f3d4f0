#include "enemies/sundews/sundew_state_machine.h"

COMPONENT(SundewStateMachine)
