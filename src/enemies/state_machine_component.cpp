#include "enemies/state_machine_component.h"

#include "enemies/enemy_time.h"
#include "engine/log.h"
#include "engine/objects/type_name.h"
#include "engine/time.h"

namespace {
std::string ShortName(const std::type_info& state) {
    const std::string name = TypeName(state);
    return name.substr(name.rfind(':') + 1);
}
}

void StateMachineComponent::Shift(const std::type_info& targetStateType) {
    targetStateIndex_ =
        FindState([&](const State& state) { return typeid(state) == targetStateType; }, targetStateType);
}

void StateMachineComponent::Shift(const State& targetState) {
    targetStateIndex_ = FindState([&](const State& state) { return &state == &targetState; }, typeid(targetState));
}

int StateMachineComponent::FindState(const std::function<bool(const State&)>& matches,
                                     const std::type_info& wanted) const {
    for (size_t i = 0; i < states_.size(); ++i)
        if (matches(*states_[i])) return int(i);
    throw GameError(Join("Target state ", ShortName(wanted), " not found in machine ", Class().name));
}

float StateMachineComponent::EnemyTimeInState() const {
    return timeInActiveState_ * EnemyPace();
}

// Returns the name of the state that the machine enters next or, if none was asked for, of the one in which it is.
std::string StateMachineComponent::StateName() const {
    const int index = GetTargetOrActiveState();
    if (index < 0) return "";
    const State& state = *states_.at(size_t(index));
    return ShortName(typeid(state));
}

void StateMachineComponent::ProcessStateChanges() {
    if (targetStateIndex_ != kNoState) ChangeState();
    if (activeStateIndex_ == kNoState) EnterFirstState();
}

// Leaves the active state, and enters the one that was asked for.
void StateMachineComponent::ChangeState() {
    CheckTarget();
    State* const previous = CurrentState();
    if (previous) {
        if (DebugStateChanges) LogChange("leaving", *previous);
        previous->OnLeave(states_[size_t(targetStateIndex_)]); // may still ask for another one
    }
    EnterTarget(previous);
}

void StateMachineComponent::EnterTarget(State* previous) {
    activeStateIndex_ = targetStateIndex_;
    timeInActiveState_ = 0;
    State& next = *CurrentState();
    OnStateChange(previous, &next);
    next.OnEnter(previous);
    if (DebugStateChanges) LogChange("entering", next);
    ForgetTarget();
    wasAfterTriggered_.clear();
}

// Called when a state has been entered. If it has asked for another one in its OnEnter, that is dropped.
void StateMachineComponent::ForgetTarget() {
    const State& entered = *CurrentState();
    const bool hasShiftedInOnEnter = targetStateIndex_ != activeStateIndex_;
    if (hasShiftedInOnEnter)
        LogInTests(Join(TypeName(typeid(entered)), " shifts in OnEnter, which has no effect: shift in Update"));
    targetStateIndex_ = kNoState;
}

// Throws an error if there is no such state: its number may have come from the other device.
void StateMachineComponent::CheckTarget() {
    const int target = targetStateIndex_;
    if (size_t(target) < states_.size()) return;
    targetStateIndex_ = kNoState;
    throw GameError(Join(Class().name, " has no state ", target));
}

// Called once, when the machine starts. Unlike all later ones, this state may ask for another one in OnEnter, which is
// entered at the next update.
void StateMachineComponent::EnterFirstState() {
    activeStateIndex_ = 0;
    CurrentState()->OnEnter(nullptr);
    if (DebugStateChanges) LogChange("entering", *CurrentState());
    timeInActiveState_ = 0;
}

void StateMachineComponent::LogChange(const char* what, const State& state) const {
    Log("Machine ", Class().name, " ", what, " state ", TypeName(typeid(state)));
}

void StateMachineComponent::PreUpdate() {
    ProcessStateChanges();
    CurrentState()->PreUpdate();
}

void StateMachineComponent::PostUpdate() {
    if (State* state = CurrentState()) state->PostUpdate();
}

void StateMachineComponent::ProcessAction(const std::string& action) {
    if (State* state = CurrentState()) state->ProcessAction(action);
}

// PreUpdate first enters the state that was asked for, if any, so that one already acts in this frame.
void StateMachineComponent::Update() {
    PreUpdate();
    timeInActiveState_ += Time::Delta();
    CurrentState()->Update();
}

// A state calls this in every frame, and gets true once: when it has lasted for so many seconds. It can wait for
// several moments like that, but not twice for the same, since they are told apart by their seconds alone.
bool StateMachineComponent::State::AfterOnce(float seconds) {
    std::vector<float>& announced = machine.wasAfterTriggered_;
    const bool wasAnnounced = std::ranges::count(announced, seconds) > 0;
    if (wasAnnounced || !After(seconds)) return false;
    announced.push_back(seconds);
    return true;
}
COMPONENT(StateMachineComponent)
