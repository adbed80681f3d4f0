#pragma once
#include "bosses/boss_state_machine_2.h"

// A pause between attacks that chooses by what came before it: the last attack, and the wounds taken since.
template <class Boss> struct RememberingPause : StateOf<Boss> {
    using StateOf<Boss>::StateOf;
    StateMachineComponent::State* previousState = nullptr; // none before the first attack
    float lastHealthPercentage = 0;                        // at the last decision

    void OnEnter(StateMachineComponent::State* previous) override { previousState = previous; }

    template <class Attack> bool Follows() const { return dynamic_cast<Attack*>(previousState); }
    bool HasJustFallenTo(float share) const {
        return lastHealthPercentage > share && this->machine.HealthShare() <= share;
    }
    // The seconds that most bosses wait, before their `additionalTimeBetweenAttacks`.
    float UsualLength() const { return 0.6f * this->machine.Calm() + 0.1f; }
};
