/*
 * Ties a component to its scene object, its class and its timed work, and logs what a guarded call
 * throws. Name and position are forwarded to the object, so they throw GameError on a component
 * that has none. Routines and delayed calls go to Routines together with this component, by which
 * StopRoutines later finds them.
 */
#include "engine/objects/component.h"

#include "engine/log.h"
#include "engine/objects/event.h"
#include "engine/objects/life_cycle.h"

// Makes a call. What it throws is logged with the component's path, and the game goes on.
void Guard(Component* component, const char* step, const std::function<void()>& call) {
    std::string problem;
    try {
        return call();
    } catch (const std::exception& error) {
        problem = error.what();
    } catch (...) {
        problem = "an unknown error";
    }
    // Object() throws when there is no object, and nothing here would catch that, so HasObject is
    // asked first.
    if (component && component->HasObject())
        LogError(component->Object().Path(), ": ", component->Class().name, " in ", step, ": ", problem);
    else
        LogError(step, ": ", problem);
}

Component::Component() = default;
Component::~Component() = default;

SceneObject& Component::Object() const {
    if (!object_) throw GameError(Join("a free-standing ", Class().name, " was asked for its object"));
    return *object_;
}

const ClassInfo& Component::Class() const {
    // During construction typeid gives the class whose constructor is running, so a call from a
    // base constructor would keep that base in class_.
    if (!class_) class_ = &ClassInfo::Of(typeid(*this));
    return *class_;
}

void Component::SetEnabled(bool enabled) {
    // Setting the same value again reports no change.
    if (enabled_ == enabled) return;
    enabled_ = enabled;
    // A free-standing component only stores the flag.
    if (object_) LifeCycle::EnabledChanged(*this);
}

bool Component::IsActiveAndEnabled() const {
    return enabled_ && object_ && object_->IsActive();
}

const std::string& Component::Name() const {
    return Object().name;
}
Vec3 Component::Position() const {
    return Object().Position();
}
void Component::SetPosition(Vec3 position) {
    Object().SetPosition(position);
}

RoutineId Component::StartRoutine(Routine routine) {
    const bool lasts = false;
    return Routines::Start(*this, std::move(routine), lasts);
}
RoutineId Component::StartLastingRoutine(Routine routine) {
    const bool lasts = true;
    return Routines::Start(*this, std::move(routine), lasts);
}
void Component::StopRoutine(RoutineId routine) {
    Routines::Stop(routine);
}
void Component::StopRoutines() {
    Routines::StopAllOf(*this);
}
RoutineId Component::CallLater(float seconds, std::function<void()> call) {
    constexpr float kNoPeriod = 0; // it is made once
    return Routines::Call(*this, seconds, kNoPeriod, std::move(call));
}
RoutineId Component::CallRepeatedly(float firstAfter, float period, std::function<void()> call) {
    return Routines::Call(*this, firstAfter, period, std::move(call));
}
