#pragma once
#include "bosses/boss_state_machine_2.h"

// Base of the three bosses of each book's last page. Its reward leads to the next book. Which picture the end of the
// book shows, and which achievement is earned, follow from the source of its damage model.
class MainBossStateMachine : public BossStateMachine2 {
public:
    NEEDS("animator parameters: Show")

    void Start() override;
    void OnKill() override;

private:
    void PrepareReward();
};
