// Which states an animator plays, and how it gets from one to the next.
#include "engine/animation/animator_run.h"
#include "engine/log.h"
#include "engine/objects/event.h"
#include "engine/scratch.h"

using Controller = AnimatorController;

namespace {
bool Holds(const Controller::Condition& condition, float value) {
    using Compare = Controller::Condition::Compare;
    switch (condition.compare) {
    case Compare::Equal: return value == condition.value;
    case Compare::Unequal: return value != condition.value;
    case Compare::Less: return value < condition.value;
    case Compare::Greater: return value > condition.value;
    case Compare::AtMost: return value <= condition.value;
    case Compare::AtLeast: return value >= condition.value;
    }
    return false;
}
}

void Animator::Run::ToStart() {
    parameters.clear();
    layers.clear();
    if (!controller) return;
    for (const AnimatorParameter& parameter : controller->parameters) parameters.push_back({parameter.authored});
    for (const Controller::Layer& plan : controller->layers) {
        LayerRun& layer = layers.emplace_back();
        if (!plan.states.empty()) layer.now.state = &plan.states[size_t(plan.start)];
    }
}

int Animator::Run::FindParameter(AnimatorName name) const {
    for (size_t i = 0; i < parameters.size(); ++i)
        if (controller->parameterHashes[i] == name.hash) return int(i);
    return -1;
}

// Shared code sets parameters that only some animators have, and declares them optional. Any other is misspelt.
void Animator::Run::ReportMissingParameter(AnimatorName name) const {
    constexpr size_t kRoom = 512; // names, so that remembering one allocates nothing in play
    static std::vector<uint32_t> judged;
    if (std::ranges::find(judged, name.hash) != judged.end()) return;
    judged.reserve(kRoom);
    judged.push_back(name.hash);
    if (!ClassInfo::IsOptionalName(name.text))
        LogError("the animator '", controller->name, "' has no parameter '", name.text, "'. If it may be missing, ",
                 "write NEEDS(\"parameters: ", name.text, "?\") in the class that sets it");
}

const Controller::State* Animator::Run::FindState(AnimatorName name, int layer) const {
    if (!Layer(layer)) return nullptr;
    if (!name.hash) return layers[size_t(layer)].now.state;
    for (const Controller::State& state : controller->layers[size_t(layer)].states)
        if (state.hash == name.hash) return &state;
    return nullptr;
}

const Controller::State* Animator::Run::Expect(AnimatorName name, int layer) const {
    const Controller::State* state = FindState(name, layer);
    if (state || std::find(missing_.begin(), missing_.end(), name.hash) != missing_.end()) return state;
    missing_.push_back(name.hash);
    std::string text =
        Join("the animator '", controller ? controller->name : "", "' has no state '", name.text, "' on layer ", layer);
    if (FirstTime(text)) LogWarning(text, owner.HasObject() ? ": " + owner.Object().Path() : "");
    return nullptr;
}

// Returns how much of the state's length passes in a second.
float Animator::Run::Rate(const Playing& playing) const {
    const Controller::State& state = *playing.state;
    float stateSpeed = state.speedParameter < 0 ? state.speed : parameters[size_t(state.speedParameter)].value;
    return stateSpeed / state.length;
}

void Animator::Run::Step(LayerRun& layer, const Controller::Layer& plan, float seconds) {
    layer.left = nullptr;
    if (!layer.now.state) return;
    if (layer.past.state) {
        layer.past.time += double(Rate(layer.past) * seconds);
        layer.pastFade.passed += seconds;
        if (layer.pastFade.passed >= layer.pastFade.length) layer.past = {};
    }
    if (layer.next.state) {
        Move(layer.now, layer.now.time + double(Rate(layer.now) * seconds));
        Move(layer.next, layer.next.time + double(Rate(layer.next) * seconds));
        layer.fade.passed += seconds;
        // A hero who lands in the middle of a fade must not wait for its end.
        if (layer.fade.passed >= layer.fade.length || FindWay(layer.next, layer.next.time, plan)) Arrive(layer);
        return;
    }
    double end = layer.now.time + double(Rate(layer.now) * seconds);
    const Controller::Way* way = FindWay(layer.now, end, plan);
    if (!way) return Move(layer.now, end);
    for (const Controller::Condition& condition : way->conditions)
        parameters[size_t(condition.parameter)].fired = false;
    // The rest of the step belongs to the next state. Only one is entered in a step, so that code sees each.
    float rest = seconds;
    if (double(way->after) > layer.now.time) {
        rest = float((end - double(way->after)) / (end - layer.now.time)) * seconds;
        Move(layer.now, double(way->after));
    }
    // Who leaves a state right at `after` has left it for good by its end, however fast it plays.
    const bool isEarly = way->after > 0 && way->after < 1;
    const float longest = isEarly ? (1 - way->after) / Rate(layer.now) : way->fade;
    Enter(layer, plan.states[size_t(way->to)], std::min(way->fade, longest), 0);
    if (layer.next.state) {
        layer.fade.passed = rest;
        Move(layer.now, end);
    }
    Playing& entered = layer.next.state ? layer.next : layer.now;
    Move(entered, double(Rate(entered) * rest));
}

const Controller::Way* Animator::Run::FindWay(const Playing& now, double end, const Controller::Layer& plan) const {
    auto isOpen = [&](const Controller::Way& way) {
        return end >= double(way.after) &&
               std::all_of(way.conditions.begin(), way.conditions.end(), [&](const Controller::Condition& condition) {
                   return Holds(condition, parameters[size_t(condition.parameter)].Now());
               });
    };
    for (const Controller::Way& way : plan.any)
        if ((&plan.states[size_t(way.to)] != now.state || way.usesTrigger) && isOpen(way)) return &way;
    for (const Controller::Way& way : now.state->ways)
        if (isOpen(way)) return &way;
    return nullptr;
}

void Animator::Run::Enter(LayerRun& layer, const Controller::State& state, float fade, double time) {
    if (layer.next.state) Arrive(layer);
    layer.next = {&state, time};
    layer.fade = {fade};
    if (fade <= 0) Arrive(layer);
    for (const Controller::Track& track : state.tracks) // a part may have come since
        if (!moved.empty() && !moved[size_t(track.property)].object) Seek(size_t(track.property));
}

void Animator::Run::Arrive(LayerRun& layer) {
    layer.left = layer.now.state;
    layer.leftTime = layer.now.time;
    layer.past = layer.fade.passed < layer.fade.length ? layer.now : Playing();
    layer.pastFade = layer.fade;
    layer.now = std::exchange(layer.next, {});
}

void Animator::Run::Move(Playing& playing, double to) {
    const std::vector<Controller::Event>& events = playing.state->events;
    double from = playing.time;
    bool entered = std::exchange(playing.entered, false);
    playing.time = to;
    if (events.empty() || to < from) return;
    if (to - from > 1) from = to - 1; // each event once, however long the step
    double first = playing.state->loop ? std::floor(from) : 0, last = playing.state->loop ? std::floor(to) : 0;
    for (double round = first; round <= last; ++round)
        for (const Controller::Event& event : events) {
            double at = round + double(event.part);
            if ((entered ? at >= from : at > from) && at <= to) passed.push_back({owner, &event});
        }
}

void Animator::Run::Tell(const Controller::Event& event) const {
    if (event.operation.empty()) {
        Scratch<Ref<AnimationEvents>> listeners;
        owner.Object().VisitComponents<Component>([&](Component& each) {
            if (AnimationEvents* listener = As<AnimationEvents>(&each)) listeners.push_back({listener, each});
        });
        for (const Ref<AnimationEvents>& listener : listeners)
            if (listener)
                Guard(static_cast<Component*>(listener.Owner()), "an animation event",
                      [&] { listener->AnimationEvent(event.text); });
        return;
    }
    size_t dot = event.operation.find('.');
    const ClassInfo* info = ClassInfo::Find(std::string_view(event.operation).substr(0, dot));
    Ref<SceneObject> object = FindPart(owner.Object(), event.on);
    if (!info || !object) return;
    Argument argument;
    if (event.argument.is_string()) argument.text = event.argument;
    if (event.argument.is_boolean()) argument.number = event.argument.get<bool>();
    if (event.argument.is_number()) argument.number = event.argument;
    for (const Ref<Component>& component : object->GetComponents<Component>())
        if (component && component->Class().IsA(*info))
            return Guard(component.Get(), "an animation event", [&] {
                component->Class().Call(*component, std::string_view(event.operation).substr(dot + 1), argument);
            });
}
