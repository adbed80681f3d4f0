#pragma once
#include "enemies/state_machine_component.h"

// The head of a flesh-eating plant, which hides in its roots.
class SundewStateMachine : public StateMachineComponent {
public:
    struct StateHidden : State {
        using State::State;
    };

    bool rootsRecentlyAttacked = false;

    bool IsHidden() const { return dynamic_cast<StateHidden*>(CurrentState()) != nullptr; }
    static void AttackRoots(const SceneObject& roots); // tells the head that grows beside them, if there is one
};
