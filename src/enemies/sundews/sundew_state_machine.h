#pragma once
#include "combat/damage/traits.h"
#include "enemies/state_machine_component.h"

// The head of a flesh-eating plant, which hides in its roots.
// TODO: all states; so far the plant does nothing.
class SundewStateMachine : public StateMachineComponent, public ICanHide {
public:
    struct StateHidden : State {
        using State::State;
    };

    bool rootsRecentlyAttacked = false;

    bool IsHidden() const override { return dynamic_cast<StateHidden*>(CurrentState()) != nullptr; }
    void OnCoverHit() override { rootsRecentlyAttacked = true; }
};
