#include "engine/animation/animator.h"

#include "engine/animation/animator_run.h"
#include "engine/animation/animators.h"
#include "engine/data/bundle.h"
#include "engine/log.h"
#include "engine/scratch.h"

#include <map>
#include <nlohmann/json.hpp>

COMPONENT(Animator)

using Controller = AnimatorController;

namespace {
// Controllers stay for good, because components point to them; a replaced one only loses its name.
struct Known {
    std::vector<std::unique_ptr<const Controller>> all;
    std::map<std::string, const Controller*, std::less<>> byName;
} controllers;

// Makes a controller of what content says, and keeps it for good. Its faults are logged.
const Controller* Keep(const Json& document, std::string_view name) {
    std::vector<std::string> faults;
    auto controller = std::make_unique<Controller>(document, faults);
    controller->name = name;
    for (const std::string& fault : faults) LogError("animator ", name, ": ", fault);
    const Controller* kept = controller.get();
    controllers.all.push_back(std::move(controller));
    controllers.byName[std::string(name)] = kept;
    return kept;
}

const Controller::State kNoState{};
}

const Controller* Controller::Find(std::string_view name) {
    auto found = controllers.byName.find(name);
    if (found != controllers.byName.end()) return found->second;
    auto document = Bundles::ReadJson("animator", name);
    if (!document) LogError("there is no animator '", name, "'");
    return Keep(document.value_or(Json::object()), name);
}
const Controller* Controller::Add(const Json& document) {
    return Keep(document, document.at("animator").get<std::string>());
}

Animator::Animator() = default;
Animator::~Animator() {
    if (run_ && run_->activity != Run::Activity::Off) Animators::Leave(*this);
}

// Returns what the animator is doing. Game code may set another `controller` at any time, and nobody tells the
// animator: so whoever asks next, even for a state, begins a new run here.
Animator::Run& Animator::RunOfController() const {
    const bool hasNewController = !run_ || run_->controller != controller.Get();
    if (hasNewController) Run::Replace(const_cast<Animator&>(*this));
    return *run_;
}

// Begins anew with the controller that the animator has now. If it was live or frozen, it stays so.
void Animator::Run::Replace(Animator& animator) {
    const std::shared_ptr<Run> old = animator.run_;
    animator.run_ = std::make_shared<Run>(animator, animator.controller.Get());
    if (!old) return;
    if (old->IsLive()) old->RestoreAll(); // first, because the new run notes how the parts are placed
    Run& run = *animator.run_;
    run.activity = old->activity;
    run.awaitsPose = run.IsLive();
    if (run.activity != Activity::Off) run.FindParts();
    old->activity = Activity::Off; // if the old run is just moving its parts, it stops doing so
}

// The component was switched on, or its object.
void Animator::GoLive() {
    Run& run = RunOfController();
    const bool wasFrozen = run.activity == Run::Activity::Frozen;
    run.activity = Run::Activity::Live;
    if (!wasFrozen) run.Begin(); // else it goes on where it stood
    Animators::Join(*this);
}

// Called when the component or its whole object was switched off. The component alone only freezes the figure.
void Animator::GoDark() {
    Run& run = RunOfController();
    const bool isOnlyComponentOff = Object().IsActive();
    if (isOnlyComponentOff)
        run.activity = Run::Activity::Frozen;
    else
        run.End();
}

// For an animator whose object was switched on.
void Animator::Run::Begin() {
    if (!owner.keepState) ToStart();
    const bool isFirstTime = moved.empty();
    if (isFirstTime) {
        FindParts();
        RestoreAll(); // a copy of a living figure came in the pose that the figure had
    }
    awaitsPose = true;
}

// For an animator whose object was switched off.
void Animator::Run::End() {
    activity = Activity::Off;
    Animators::Leave(owner);
    if (owner.keepState) return;
    RestoreAll();
    ToStart();
}

// Plays on by `seconds`, moves the parts, and then tells of the events that were passed.
void Animator::Advance(float seconds) {
    // What is switched on or told here may give this animator another controller, or destroy it.
    const std::shared_ptr<Run> run = RunOfController().shared_from_this();
    const Ref<Animator> self = *this;
    if (!run->IsLive()) return;

    Scratch<const Controller::Event*> passed;
    if (seconds > 0)
        for (size_t i = 0; i < run->layers.size(); ++i)
            run->Step(run->layers[i], run->controller->layers[i], seconds * speed, passed);
    run->Pose();
    for (const Controller::Event* event : passed)
        if (self && self->Object().IsActive()) run->Tell(*event);
}

// A trigger can be set like a switch, too.
void Animator::SetBool(AnimatorName parameter, bool value) {
    RunOfController().ChangeParameter(parameter, [&](Run::Parameter& found, AnimatorParameter::Kind kind) {
        if (kind == AnimatorParameter::Kind::Trigger)
            found.fired = value;
        else
            found.value = value;
    });
}
void Animator::SetInt(AnimatorName parameter, int value) {
    SetFloat(parameter, float(value));
}
void Animator::SetFloat(AnimatorName parameter, float value) {
    RunOfController().ChangeParameter(parameter, [&](Run::Parameter& found, auto) { found.value = value; });
}
void Animator::SetTrigger(AnimatorName parameter) {
    RunOfController().ChangeParameter(parameter, [](Run::Parameter& found, auto) { found.fired = true; });
}
void Animator::ResetTrigger(AnimatorName parameter) {
    RunOfController().ChangeParameter(parameter, [](Run::Parameter& found, auto) { found.fired = false; });
}
void Animator::ResetTriggers() {
    for (Run::Parameter& parameter : RunOfController().parameters) parameter.fired = false;
}
bool Animator::GetBool(AnimatorName parameter) const {
    return RunOfController().ParameterNow(parameter) != 0;
}
int Animator::GetInt(AnimatorName parameter) const {
    return Round(RunOfController().ParameterNow(parameter));
}
float Animator::GetFloat(AnimatorName parameter) const {
    return RunOfController().ParameterNow(parameter);
}
bool Animator::HasParameter(AnimatorName parameter) const {
    return RunOfController().FindParameter(parameter) >= 0;
}
const std::vector<AnimatorParameter>& Animator::Parameters() const {
    static const std::vector<AnimatorParameter> none;
    return controller ? controller->parameters : none;
}

const AnimatorState& Animator::State(int layer) const {
    const Run::LayerRun* run = RunOfController().Layer(layer);
    return run && run->current.state ? *run->current.state : kNoState;
}
const AnimatorState& Animator::NextState(int layer) const {
    const Run::LayerRun* run = RunOfController().Layer(layer);
    return run && run->next.state ? *run->next.state : kNoState;
}
float Animator::StateTime(int layer) const {
    const Run::LayerRun* run = RunOfController().Layer(layer);
    return run ? float(run->current.time) : 0;
}
bool Animator::IsIn(AnimatorName state, int layer) const {
    const Run& run = RunOfController();
    const Controller::State* wanted = run.Expect(state, layer);
    return wanted && wanted == run.Layer(layer)->current.state;
}
bool Animator::InTransition(int layer) const {
    const Run::LayerRun* run = RunOfController().Layer(layer);
    return run && run->next.state;
}
bool Animator::HasState(AnimatorName state, int layer) const {
    return RunOfController().FindState(state, layer) != nullptr;
}
// Returns true for a missing state, too, so that nobody waits for it for ever.
bool Animator::HasPassed(AnimatorName state, float part, int layer) const {
    const Run& run = RunOfController();
    const Controller::State* wanted = run.Expect(state, layer);
    if (!wanted) return true;
    const Run::LayerRun& playing = *run.Layer(layer);
    const bool isPast = playing.current.state == wanted && playing.current.time >= double(part);
    const bool wasPastWhenLeft = playing.leftState == wanted && playing.leftTime >= double(part);
    return isPast || wasPastWhenLeft;
}
bool Animator::IsLive() const {
    return HasObject() && Object().IsActive();
}
int Animator::LayerCount() const {
    return int(RunOfController().layers.size());
}

void Animator::Play(AnimatorName state, int layer, float part) {
    CrossFade(state, 0, layer, part);
}
void Animator::CrossFade(AnimatorName state, float seconds, int layer, float part) {
    Run& run = RunOfController();
    if (const Controller::State* wanted = run.Expect(state, layer))
        run.Enter(run.layers[size_t(layer)], *wanted, seconds, double(part));
}
// Puts the figure back to how content has it, and begins anew. Parts that were added to it since are found, too.
void Animator::Rebind() {
    Run& run = RunOfController();
    run.RestoreAll();
    run.ToStart();
    run.FindMissingParts();
}
