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

// Returns how many seconds a transition takes. One that may begin in the middle of a state is over when that state has
// played to its end. `rate` is how much of the state passes in a second.
float FadeLength(const Controller::Way& transition, float rate) {
    const bool beginsDuringState = transition.after > 0 && transition.after < 1;
    if (!beginsDuringState) return transition.fade;
    const float secondsToEnd = (1 - transition.after) / rate; // endless for a state that stands still
    return std::min(transition.fade, secondsToEnd);
}

Argument ArgumentOf(const Controller::Event& event) {
    Argument argument;
    if (event.argument.is_string()) argument.text = event.argument;
    if (event.argument.is_boolean()) argument.number = event.argument.get<bool>();
    if (event.argument.is_number()) argument.number = event.argument;
    return argument;
}
}

// Parameters get the values that content gives them, and each layer its first state.
void Animator::Run::ToStart() {
    parameters.clear();
    layers.clear();
    if (!controller) return;
    for (const AnimatorParameter& parameter : controller->parameters) parameters.push_back({parameter.authored});
    for (const Controller::Layer& plan : controller->layers) {
        LayerRun& layer = layers.emplace_back();
        if (!plan.states.empty()) layer.current.state = &plan.states[size_t(plan.start)];
    }
}

int Animator::Run::FindParameter(AnimatorName name) const {
    for (size_t i = 0; i < parameters.size(); ++i)
        if (controller->parameterHashes[i] == name.hash) return int(i);
    return -1;
}

// Shared code sets parameters that only some animators have, and declares them optional. Any other is misspelt. Such
// code may run in every frame, so each name is looked up only once, for all animators.
void Animator::Run::ReportMissingParameter(AnimatorName name) const {
    static std::vector<uint32_t> known;
    if (std::ranges::find(known, name.hash) != known.end()) return;
    known.reserve(512); // more than there are, so that remembering one allocates nothing in play
    known.push_back(name.hash);
    if (!ClassInfo::IsOptionalName(name.text))
        LogError("the animator '", controller->name, "' has no parameter '", name.text, "'. If it may be missing, ",
                 "write NEEDS(\"parameters: ", name.text, "?\") in the class that sets it");
}

// Returns null for an unknown one. Without a name it is the state that plays.
const Controller::State* Animator::Run::FindState(AnimatorName name, int layer) const {
    if (!Layer(layer)) return nullptr;
    const bool isNamed = name.hash != 0;
    if (!isNamed) return layers[size_t(layer)].current.state;
    for (const Controller::State& state : controller->layers[size_t(layer)].states)
        if (state.hash == name.hash) return &state;
    return nullptr;
}

// Finds a state that code asks for by name. When the animator doesn't have it, the log tells so once.
const Controller::State* Animator::Run::Expect(AnimatorName name, int layer) const {
    if (const Controller::State* state = FindState(name, layer)) return state;
    // Code may ask in every frame, and to put the text together each time would cost too much.
    const bool wasAskedForBefore = std::ranges::find(missingStates_, name.hash) != missingStates_.end();
    if (wasAskedForBefore) return nullptr;
    missingStates_.push_back(name.hash);
    const std::string text =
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

// Returns where the state will be. Its time counts in rounds: 1.5 is the middle of the second.
double Animator::Run::TimeAfter(const Playing& playing, float seconds) const {
    return playing.time + double(Rate(playing) * seconds);
}

void Animator::Run::PlayTo(Playing& playing, double time, Events& passedEvents) {
    AddPassedEvents(playing, time, passedEvents);
    playing.time = time;
    playing.isNew = false;
}

// Adds the events from where a state is up to another time of it. Times count in rounds: 1.5 is the middle of the
// second, and a state that loops has its events again in each.
void Animator::Run::AddPassedEvents(const Playing& playing, double to, Events& passedEvents) {
    const Controller::State& state = *playing.state;
    if (state.events.empty() || to < playing.time) return;
    const bool isLongStep = to - playing.time > 1;
    const double from = isLongStep ? to - 1 : playing.time; // so each event comes once at most
    const double firstRound = state.loop ? std::floor(from) : 0;
    const double lastRound = state.loop ? std::floor(to) : 0;
    for (double round = firstRound; round <= lastRound; ++round) {
        for (const Controller::Event& event : state.events) {
            const double time = round + double(event.part);
            const bool isAhead = time > from || (time == from && playing.isNew);
            if (isAhead && time <= to) passedEvents.push_back(&event);
        }
    }
}

// Plays a layer on, and adds the events that it passes to `passedEvents`.
void Animator::Run::Step(LayerRun& layer, const Controller::Layer& plan, float seconds, Events& passedEvents) {
    layer.leftState = nullptr; // HasPassed knows it for one step only
    const bool hasStates = layer.current.state;
    if (!hasStates) return;
    if (layer.lingering.state) FadeOutLingering(layer, seconds);
    if (layer.next.state)
        ContinueTransition(layer, plan, seconds, passedEvents);
    else
        ContinueState(layer, plan, seconds, passedEvents);
}

void Animator::Run::FadeOutLingering(LayerRun& layer, float seconds) const {
    layer.lingering.time = TimeAfter(layer.lingering, seconds);
    layer.lingeringFade.passed += seconds;
    const bool isOver = layer.lingeringFade.passed >= layer.lingeringFade.length;
    if (isOver) layer.lingering = {};
}

void Animator::Run::ContinueTransition(LayerRun& layer, const Controller::Layer& plan, float seconds,
                                       Events& passedEvents) {
    PlayTo(layer.current, TimeAfter(layer.current, seconds), passedEvents);
    PlayTo(layer.next, TimeAfter(layer.next, seconds), passedEvents);
    layer.transition.passed += seconds;
    const bool isOver = layer.transition.passed >= layer.transition.length;
    // A hero who lands in the middle of a transition must not wait for its end.
    const bool isCutShort = !isOver && FindWay(layer.next, layer.next.time, plan);
    if (isOver || isCutShort) MakeNextCurrent(layer);
}

// Plays a state on, or leaves it by the first way that opens.
void Animator::Run::ContinueState(LayerRun& layer, const Controller::Layer& plan, float seconds, Events& passedEvents) {
    const double end = TimeAfter(layer.current, seconds);
    if (const Controller::Way* way = FindWay(layer.current, end, plan))
        TakeWay(*way, layer, plan, seconds, passedEvents);
    else
        PlayTo(layer.current, end, passedEvents);
}

// Plays the current state until the way opens, and gives the rest of the step to the state to which it leads. No second
// way is taken in this step, so that code sees each state.
void Animator::Run::TakeWay(const Controller::Way& way, LayerRun& layer, const Controller::Layer& plan, float seconds,
                            Events& passedEvents) {
    for (const Controller::Condition& condition : way.conditions) parameters[size_t(condition.parameter)].fired = false;

    const double start = layer.current.time, end = TimeAfter(layer.current, seconds), opens = double(way.after);
    float rest = seconds;
    if (opens > start) {
        rest = float((end - opens) / (end - start)) * seconds;
        PlayTo(layer.current, opens, passedEvents);
    }
    Enter(layer, plan.states[size_t(way.to)], FadeLength(way, Rate(layer.current)), 0);

    const bool isInTransition = layer.next.state;
    if (isInTransition) {
        layer.transition.passed = rest;
        PlayTo(layer.current, end, passedEvents);
    }
    Playing& entered = isInTransition ? layer.next : layer.current;
    PlayTo(entered, TimeAfter(entered, rest), passedEvents);
}

// Returns whether a transition can be taken from a state that plays up to `end`.
bool Animator::Run::IsOpen(const Controller::Way& way, double end) const {
    const bool hasMomentCome = end >= double(way.after);
    return hasMomentCome && std::ranges::all_of(way.conditions, [&](const Controller::Condition& condition) {
               return Holds(condition, parameters[size_t(condition.parameter)].Now());
           });
}

// Returns the first open transition: of those that lead on from any state, or else of the state's own.
const Controller::Way* Animator::Run::FindWay(const Playing& playing, double end, const Controller::Layer& plan) const {
    for (const Controller::Way& way : plan.any) {
        const bool leadsToItself = &plan.states[size_t(way.to)] == playing.state;
        if (leadsToItself && !way.usesTrigger) continue; // it would begin anew in every step
        if (IsOpen(way, end)) return &way;
    }
    for (const Controller::Way& way : playing.state->ways)
        if (IsOpen(way, end)) return &way;
    return nullptr;
}

// Begins a transition to a state, which plays from `startTime` on. Without a fade it is the current one at once.
void Animator::Run::Enter(LayerRun& layer, const Controller::State& state, float fade, double startTime) {
    const bool isInTransition = layer.next.state;
    if (isInTransition) MakeNextCurrent(layer); // the new transition begins there
    layer.next = {&state, startTime};
    layer.transition = {fade};
    if (fade <= 0) MakeNextCurrent(layer);
    // Parts that were added to the figure since are found when a state moves them.
    if (!moved.empty())
        for (const Controller::Track& track : state.tracks) FindIfMissing(size_t(track.property));
}

// Ends a transition. When that is cut short, the state that was left lingers: it goes on fading out until the
// transition would have been over.
void Animator::Run::MakeNextCurrent(LayerRun& layer) {
    const bool isCutShort = layer.transition.passed < layer.transition.length;
    layer.lingering = isCutShort ? layer.current : Playing();
    layer.lingeringFade = layer.transition;

    layer.leftState = layer.current.state; // HasPassed still knows it in this frame
    layer.leftTime = layer.current.time;
    layer.current = layer.next;
    layer.next = {};
}

void Animator::Run::Tell(const Controller::Event& event) const {
    if (event.operation.empty())
        TellListeners(event.text);
    else
        CallOperation(event);
}

// Tells all components of the animator's object that listen.
void Animator::Run::TellListeners(const std::string& text) const {
    Scratch<Ref<AnimationEvents>> listeners;
    owner.Object().VisitComponents<Component>([&](Component& component) {
        if (AnimationEvents* listener = As<AnimationEvents>(&component)) listeners.push_back({listener, component});
    });
    for (const Ref<AnimationEvents>& listener : listeners)
        if (listener)
            Guard(static_cast<Component*>(listener.Owner()), "an animation event",
                  [&] { listener->AnimationEvent(text); });
}

// Calls an operation such as "SoundTrigger.Play" on the first component of that class.
void Animator::Run::CallOperation(const Controller::Event& event) const {
    const std::string_view text = event.operation;
    const size_t dot = text.find('.');
    const ClassInfo* info = ClassInfo::Find(text.substr(0, dot));
    const Ref<SceneObject> object = FindPart(owner.Object(), event.on);
    if (!info || !object) return;
    const Argument argument = ArgumentOf(event);
    for (const Ref<Component>& component : object->GetComponents<Component>()) {
        if (!component->Class().IsA(*info)) continue;
        Guard(component.Get(), "an animation event",
              [&] { component->Class().Call(*component, text.substr(dot + 1), argument); });
        return;
    }
}
