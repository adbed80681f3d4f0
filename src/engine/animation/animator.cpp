#include "engine/animation/animator.h"

#include "engine/animation/animator_run.h"
#include "engine/animation/animators.h"
#include "engine/data/bundle.h"
#include "engine/log.h"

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

const Controller* Keep(const Json& document, std::string_view name) {
    std::vector<std::string> faults;
    auto controller = std::make_unique<Controller>(document, faults);
    controller->name = name;
    for (const std::string& fault : faults) LogError("animator ", name, ": ", fault);
    controllers.all.push_back(std::move(controller));
    return controllers.byName[std::string(name)] = controllers.all.back().get();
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
    if (run_ && (run_->live || run_->frozen)) Animators::Leave(*this);
}

Animator::Run& Animator::Running() const {
    auto& self = const_cast<Animator&>(*this);
    if (!run_ || run_->controller != controller.Get()) {
        auto old = std::exchange(run_, std::make_shared<Run>(self, controller.Get()));
        if (old) {
            if (old->live) old->RestoreAll();
            run_->live = run_->isNew = old->live;
            run_->frozen = old->frozen;
            if (old->live || old->frozen) run_->FindParts();
            old->live = false;
        }
    }
    return *run_;
}

void Animator::GoLive() {
    Run& run = Running();
    run.live = true;
    if (!std::exchange(run.frozen, false)) {
        if (!keepState) run.ToStart();
        if (run.moved.empty()) {
            run.FindParts();
            run.RestoreAll();
        }
        run.isNew = true;
    }
    Animators::Join(*this);
}

void Animator::GoDark() {
    Run& run = Running();
    run.live = false;
    run.frozen = Object().IsActive(); // then only the component was switched off
    if (run.frozen) return;
    Animators::Leave(*this);
    if (keepState) return;
    run.RestoreAll();
    run.ToStart();
}

void Animator::Advance(float seconds) {
    Running();
    std::shared_ptr<Run> run = run_; // what it switches on may give this animator another controller
    if (!run->live) return;
    std::vector<Run::Passed>& passed = Run::passed;
    const size_t first = passed.size();
    if (seconds > 0)
        for (size_t i = 0; i < run->layers.size(); ++i)
            run->Step(run->layers[i], run->controller->layers[i], seconds * speed);
    run->Pose();
    for (size_t i = first; i < passed.size(); ++i) {
        const Run::Passed next = passed[i];
        if (next.animator && next.animator->Object().IsActive()) run->Tell(*next.event);
    }
    passed.resize(first);
}

void Animator::SetBool(AnimatorName parameter, bool value) {
    Running().ChangeParameter(parameter, [&](Run::Parameter& found, AnimatorParameter::Kind kind) {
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
    Running().ChangeParameter(parameter, [&](Run::Parameter& found, auto) { found.value = value; });
}
void Animator::SetTrigger(AnimatorName parameter) {
    Running().ChangeParameter(parameter, [](Run::Parameter& found, auto) { found.fired = true; });
}
void Animator::ResetTrigger(AnimatorName parameter) {
    Running().ChangeParameter(parameter, [](Run::Parameter& found, auto) { found.fired = false; });
}
void Animator::ResetTriggers() {
    for (Run::Parameter& parameter : Running().parameters) parameter.fired = false;
}
bool Animator::GetBool(AnimatorName parameter) const {
    return Running().ParameterNow(parameter) != 0;
}
int Animator::GetInt(AnimatorName parameter) const {
    return Round(Running().ParameterNow(parameter));
}
float Animator::GetFloat(AnimatorName parameter) const {
    return Running().ParameterNow(parameter);
}
bool Animator::HasParameter(AnimatorName parameter) const {
    return Running().FindParameter(parameter) >= 0;
}
const std::vector<AnimatorParameter>& Animator::Parameters() const {
    static const std::vector<AnimatorParameter> none;
    return controller ? controller->parameters : none;
}

const AnimatorState& Animator::State(int layer) const {
    const Run::LayerRun* run = Running().Layer(layer);
    return run && run->now.state ? *run->now.state : kNoState;
}
const AnimatorState& Animator::NextState(int layer) const {
    const Run::LayerRun* run = Running().Layer(layer);
    return run && run->next.state ? *run->next.state : kNoState;
}
float Animator::StateTime(int layer) const {
    const Run::LayerRun* run = Running().Layer(layer);
    return run ? float(run->now.time) : 0;
}
bool Animator::IsIn(AnimatorName state, int layer) const {
    const Controller::State* wanted = Running().Expect(state, layer);
    return wanted && wanted == run_->Layer(layer)->now.state;
}
bool Animator::InTransition(int layer) const {
    const Run::LayerRun* run = Running().Layer(layer);
    return run && run->next.state;
}
bool Animator::HasState(AnimatorName state, int layer) const {
    return Running().FindState(state, layer) != nullptr;
}
bool Animator::HasPassed(AnimatorName state, float part, int layer) const {
    const Controller::State* wanted = Running().Expect(state, layer);
    if (!wanted) return true;
    const Run::LayerRun& run = *run_->Layer(layer);
    return (run.now.state == wanted && run.now.time >= double(part)) ||
           (run.left == wanted && run.leftTime >= double(part));
}
bool Animator::IsLive() const {
    return HasObject() && Object().IsActive();
}
int Animator::LayerCount() const {
    return int(Running().layers.size());
}

void Animator::Play(AnimatorName state, int layer, float part) {
    CrossFade(state, 0, layer, part);
}
void Animator::CrossFade(AnimatorName state, float seconds, int layer, float part) {
    Run& run = Running();
    if (const Controller::State* wanted = run.Expect(state, layer))
        run.Enter(run.layers[size_t(layer)], *wanted, seconds, double(part));
}
void Animator::Rebind() {
    Run& run = Running();
    run.RestoreAll();
    run.ToStart();
    run.SeekMissing();
}
