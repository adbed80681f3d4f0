#pragma once
#include "bosses/boss_state_machine_2.h"

// Base of the demon, the vampire and the viking, who pause for the same time between two attacks.
class EpilogueBoss : public BossStateMachine2 {
protected:
    bool HasPaused() const; // never on a client
};
