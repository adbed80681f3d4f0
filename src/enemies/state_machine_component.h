#pragma once
#include "engine/objects/component.h"

// Base of enemies, bosses and traps that are always in one of several states; README.md of the engine shows one.
//
// A shift may be asked for at any time, and the last one asked for counts. It takes place at the start of the machine's
// next update, so a state always finishes the step in which it gives up. A shift in OnEnter is dropped, except in the
// state with which the machine begins.
class StateMachineComponent : public Component {
public:
    class State;

    bool DebugStateChanges = false; // writes them to the log

    // Makes a state and puts it at the end of the list; the first one is where the machine begins.
    template <class S, class... Arguments> S& Add(Arguments&&... arguments) {
        auto state = std::make_unique<S>(std::forward<Arguments>(arguments)...);
        S& added = *state;
        owned_.push_back(std::move(state));
        AddState(added);
        return added;
    }
    // Lists a state twice. Bosses tell the other device the index of their next state, and those numbers count both
    // entries; all other machines count alike. Only the first entry is ever entered.
    template <class S, class... Arguments> S& AddTwice(Arguments&&... arguments) {
        S& added = Add<S>(std::forward<Arguments>(arguments)...);
        AddState(added);
        return added;
    }
    // Appends a state to the list, even if it is there already. Order and number of the entries must not change.
    void AddState(State& state) { states_.push_back(&state); }

    template <class S> void Shift() { Shift(typeid(S)); }
    virtual void Shift(const std::type_info& targetStateType); // exactly this class, not one derived from it
    void Shift(const State& targetState);
    void Shift(int targetStateIndex) { targetStateIndex_ = targetStateIndex; }

    // Returns the first state that is an S or derived from it, or nullptr.
    template <class S> S* FindStateByType() const {
        for (State* state : states_)
            if (S* found = dynamic_cast<S*>(state)) return found;
        return nullptr;
    }
    State* CurrentState() const { return activeStateIndex_ < 0 ? nullptr : states_.at(size_t(activeStateIndex_)); }
    float TimeInActiveState() const { return timeInActiveState_; } // seconds
    float EnemyTimeInState() const;                                // the same time on the clock of enemies and traps
    void ResetTimeInActiveState() { timeInActiveState_ = 0; }
    int GetTargetOrActiveState() const { return targetStateIndex_ < 0 ? activeStateIndex_ : targetStateIndex_; }
    std::string StateName() const; // of that state, such as "StateAiming"; for tests and logs
    std::vector<State*>& GetStates() { return states_; }

    virtual void OnStateChange(State* previousState, State* nextState) { (void)previousState, (void)nextState; }

    void ProcessStateChanges();
    void PreUpdate();
    void PostUpdate(); // not called by Update; a machine that needs it calls it itself
    void ProcessAction(const std::string& action);

    // A machine adds its states in its own Start, then calls this one, which enters the first.
    void Start() override { ProcessStateChanges(); }
    void Update() override;

private:
    static constexpr int kNoState = -1;

    void ChangeState();
    void CheckTarget();
    void EnterTarget(State* previous);
    void ForgetTarget();
    void EnterFirstState();
    int FindState(const std::function<bool(const State&)>& matches, const std::type_info& wanted) const;
    void LogChange(const char* what, const State& state) const;

    std::vector<std::unique_ptr<State>> owned_;
    std::vector<State*> states_;
    int activeStateIndex_ = kNoState, targetStateIndex_ = kNoState;
    float timeInActiveState_ = 0;
    std::vector<float> wasAfterTriggered_; // the times for which AfterOnce has fired in this state
};

// One state of a machine. Most states derive from StateOf<TheirMachine>.
class StateMachineComponent::State {
public:
    explicit State(StateMachineComponent& machine_) : machine(machine_) {}
    virtual ~State() = default;
    State(const State&) = delete;
    State& operator=(const State&) = delete;

    virtual void OnEnter(State* previousState) { (void)previousState; } // null for the first state
    virtual void OnLeave(State* nextState) { (void)nextState; }
    virtual void PreUpdate() {}
    virtual void Update() {}
    virtual void PostUpdate() {}
    virtual void ProcessAction(const std::string& action) { (void)action; }

    template <class S> void Shift() { machine.Shift(typeid(S)); }
    bool After(float seconds) const { return machine.timeInActiveState_ >= seconds; }
    bool AfterOnce(float seconds); // true once, until the state is entered again

protected:
    StateMachineComponent& machine;
};

// A state whose `machine` has the concrete type, so that it can read the machine's fields.
template <class Machine> class StateOf : public StateMachineComponent::State {
public:
    explicit StateOf(Machine& machine_) : State(machine_), machine(machine_) {}

protected:
    Machine& machine;
};
