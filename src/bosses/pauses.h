#pragma once
#include "bosses/boss_state_machine_2.h"
#include "engine/random.h"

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

// Opens a fight with three Small attacks, and then has two or three of them between two Big ones.
template <class Boss, class Small, class Big> struct CountingPause : StateOf<Boss> {
    using StateOf<Boss>::StateOf;
    int shootingTimer = 4; // pauses until the big attack
    bool isFirst = false;  // no state came before

    void OnEnter(StateMachineComponent::State* previousState) override {
        isFirst = !previousState;
        shootingTimer = dynamic_cast<Big*>(previousState) ? Random(2, 4) : shootingTimer - 1;
    }
    void AttackAfter(float seconds) {
        if (this->machine.HasWaited(seconds)) this->machine.Choose(shootingTimer < 1 ? typeid(Big) : typeid(Small));
    }
};
