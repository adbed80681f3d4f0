#include "engine/animation/animator.h"

#include "engine/animation/animators.h"
#include "engine/animation/controller.h"
#include "engine/data/bundle.h"
#include "engine/log.h"
#include "engine/objects/event.h"
#include "engine/objects/life_cycle.h"
#include "engine/render/camera.h"
#include "engine/scratch.h"
#include "engine/time.h"

#include <map>
#include <nlohmann/json.hpp>

COMPONENT(Animator)

using Controller = AnimatorController;
using Property = Controller::Property;
using PropertyKind = Property::Kind;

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

// References are not among what a clip can set.
class NoLinks : public ContentLinks {
    Thing* Find(const Json&, std::string_view) const override { return nullptr; }
} const noLinks;

struct Parameter {
    float value;
    bool fired = false; // until a transition takes it

    float Now() const { return fired && value == 0 ? 1 : value; }
};

struct Playing {
    const Controller::State* state = nullptr;
    double time = 0;     // how often it was played through
    bool entered = true; // events at this very time are still to come
};

struct Fade {
    float length = 0, passed = 0; // seconds

    float Part() const {
        float part = passed < length ? passed / length : 1;
        return part * part * (3 - 2 * part);
    }
};

struct LayerRun {
    Playing now, next;
    Fade fade;
    // Left before the fade was through: it is still seen a little, and otherwise over.
    Playing past;
    Fade pastFade;
    float weight = 1;
    const Controller::State* left = nullptr; // in the last step
    double leftTime = 0;
};

// One property of one part.
struct Moved {
    Ref<SceneObject> object;
    Ref<Component> component;
    const Field* field = nullptr;
    std::string placedText; // how the content has it, when it isn't a number
    float value = 0, sum = 0, weight = 0;
    int shown = -1; // of a property that isn't a number: the value that was set last
    bool on = false, wasOn = false;
};

struct Passed {
    Ref<Animator> animator;
    const Controller::Event* event;
};
std::vector<Passed> passed; // events of the running step; steps nest when an event moves another animator on

const Controller::State kNoState{};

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

Ref<SceneObject> FindPart(SceneObject& top, std::string_view path) {
    Ref<SceneObject> part = top;
    while (part && !path.empty()) {
        std::string_view step = path.substr(0, path.find('/'));
        path.remove_prefix(std::min(path.size(), step.size() + 1));
        if (step != ".") part = part->FindChild(step);
    }
    return part;
}

// The values of a field that is made of floats lie one behind the other.
bool IsFloats(const ValueType& type) {
    using Kind = ValueType::Kind;
    return type.exact == typeid(float) || type.kind == Kind::Vector || type.kind == Kind::Color;
}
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

struct Animator::Run {
    Animator& owner;
    const Controller* controller;
    std::vector<Parameter> parameters;
    std::vector<LayerRun> layers;
    std::vector<Moved> moved;              // as the controller's properties
    mutable std::vector<uint32_t> missing; // states that were asked for in vain
    bool live = false, isNew = false;
    bool frozen = false; // the component is switched off, its object isn't

    Run(Animator& animator, const Controller* plan) : owner(animator), controller(plan) { ToStart(); }

    void ToStart() {
        parameters.clear();
        layers.clear();
        if (!controller) return;
        for (const AnimatorParameter& parameter : controller->parameters) parameters.push_back({parameter.authored});
        for (const Controller::Layer& plan : controller->layers) {
            LayerRun& layer = layers.emplace_back();
            layer.weight = plan.weight;
            if (!plan.states.empty()) layer.now.state = &plan.states[size_t(plan.start)];
        }
    }

    int FindParameter(AnimatorName name) const {
        for (size_t i = 0; i < parameters.size(); ++i)
            if (controller->parameterHashes[i] == name.hash) return int(i);
        return -1;
    }
    template <class Change> void ChangeParameter(AnimatorName name, Change change) {
        int i = FindParameter(name);
        if (i >= 0)
            change(parameters[size_t(i)], controller->parameters[size_t(i)].kind);
        else if (controller && !name.text.empty())
            ReportMissingParameter(name);
    }
    // Shared code sets parameters that only some animators have, and declares them optional. Any other is misspelt.
    void ReportMissingParameter(AnimatorName name) const {
        constexpr size_t kRoom = 512; // names, so that remembering one allocates nothing in play
        static std::vector<uint32_t> judged;
        if (std::ranges::find(judged, name.hash) != judged.end()) return;
        judged.reserve(kRoom);
        judged.push_back(name.hash);
        if (!ClassInfo::IsOptionalName(name.text))
            LogError("the animator '", controller->name, "' has no parameter '", name.text, "'. If it may be missing, ",
                     "write NEEDS(\"parameters: ", name.text, "?\") in the class that sets it");
    }
    float ParameterNow(AnimatorName name) const {
        int i = FindParameter(name);
        return i < 0 ? 0 : parameters[size_t(i)].Now();
    }

    const LayerRun* Layer(int layer) const {
        return layer < 0 || size_t(layer) >= layers.size() ? nullptr : &layers[size_t(layer)];
    }
    const Controller::State* FindState(AnimatorName name, int layer) const {
        if (!Layer(layer)) return nullptr;
        if (!name.hash) return layers[size_t(layer)].now.state;
        for (const Controller::State& state : controller->layers[size_t(layer)].states)
            if (state.hash == name.hash) return &state;
        return nullptr;
    }
    // The same, for questions that expect it to be there.
    const Controller::State* Expect(AnimatorName name, int layer) const {
        const Controller::State* state = FindState(name, layer);
        if (state || std::find(missing.begin(), missing.end(), name.hash) != missing.end()) return state;
        missing.push_back(name.hash);
        std::string text = Join("the animator '", controller ? controller->name : "", "' has no state '", name.text,
                                "' on layer ", layer);
        if (FirstTime(text)) LogWarning(text, owner.HasObject() ? ": " + owner.Object().Path() : "");
        return nullptr;
    }

    // How much of the state's length a second is.
    float Rate(const Playing& playing) const {
        const Controller::State& state = *playing.state;
        float stateSpeed = state.speedParameter < 0 ? state.speed : parameters[size_t(state.speedParameter)].value;
        return stateSpeed / state.length;
    }

    void Move(Playing& playing, double to) {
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

    void Step(LayerRun& layer, const Controller::Layer& plan, float seconds) {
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
            // Who lands in the middle of a fade must not wait for its end.
            if (layer.fade.passed >= layer.fade.length || FindWay(layer.next, layer.next.time, plan)) Arrive(layer);
            return;
        }
        double end = layer.now.time + double(Rate(layer.now) * seconds);
        const Controller::Way* way = FindWay(layer.now, end, plan);
        if (!way) return Move(layer.now, end);
        for (const Controller::Condition& condition : way->conditions)
            parameters[size_t(condition.parameter)].fired = false;
        // What is left of the step belongs to the next state. Only one is entered in a step, so that code sees each.
        float rest = seconds;
        if (double(way->after) > layer.now.time) {
            rest = float((end - double(way->after)) / (end - layer.now.time)) * seconds;
            Move(layer.now, double(way->after));
        }
        Enter(layer, plan.states[size_t(way->to)], way->fade, 0);
        if (layer.next.state) {
            layer.fade.passed = rest;
            Move(layer.now, end);
        }
        Playing& entered = layer.next.state ? layer.next : layer.now;
        Move(entered, double(Rate(entered) * rest));
    }

    const Controller::Way* FindWay(const Playing& now, double end, const Controller::Layer& plan) const {
        auto isOpen = [&](const Controller::Way& way) {
            return end >= double(way.after) &&
                   std::all_of(way.conditions.begin(), way.conditions.end(),
                               [&](const Controller::Condition& condition) {
                                   return Holds(condition, parameters[size_t(condition.parameter)].Now());
                               });
        };
        for (const Controller::Way& way : plan.any)
            if ((&plan.states[size_t(way.to)] != now.state || way.usesTrigger) && isOpen(way)) return &way;
        for (const Controller::Way& way : now.state->ways)
            if (isOpen(way)) return &way;
        return nullptr;
    }

    void Enter(LayerRun& layer, const Controller::State& state, float fade, double time) {
        if (layer.next.state) Arrive(layer);
        layer.next = {&state, time};
        layer.fade = {fade};
        if (fade <= 0) Arrive(layer);
        for (const Controller::Track& track : state.tracks) // a part may have come since
            if (!moved.empty() && !moved[size_t(track.property)].object) Seek(size_t(track.property));
    }
    void Arrive(LayerRun& layer) {
        layer.left = layer.now.state;
        layer.leftTime = layer.now.time;
        layer.past = layer.fade.passed < layer.fade.length ? layer.now : Playing();
        layer.pastFade = layer.fade;
        layer.now = std::exchange(layer.next, {});
    }

    void FindParts() {
        if (std::exchange(owner.placedFor, owner.controller) != owner.controller) owner.placed.clear();
        moved.assign(controller ? controller->properties.size() : 0, {});
        owner.placed.resize(moved.size(), std::numeric_limits<float>::quiet_NaN());
        for (size_t i = 0; i < moved.size(); ++i) Seek(i, !std::isnan(owner.placed[i]));
    }

    // `known`: how it was placed is known already. A copy of a living figure brings that along, because the figure
    // stood in some pose when it was copied.
    void Seek(size_t index, bool known = false) {
        const Property& property = controller->properties[index];
        Moved& part = moved[index];
        part = {};
        Ref<SceneObject> object = FindPart(owner.Object(), property.part);
        if (!object) return;
        bool wantsComponent = property.kind >= PropertyKind::Enabled;
        if (wantsComponent) {
            const ClassInfo* info = property.component.empty() ? nullptr : ClassInfo::Find(property.component);
            for (const Ref<Component>& component : object->GetComponents<Component>()) {
                const ClassInfo& own = component->Class();
                part.field = own.Fields().Find(property.field);
                if (info ? !own.IsA(*info) : !part.field || !property.component.empty()) continue;
                part.component = component;
                break;
            }
            if (!part.component || (property.kind != PropertyKind::Enabled && !part.field)) return;
        }
        part.object = object;
        try {
            float now = ReadPlaced(property, part);
            part.wasOn = known;
            if (!known) owner.placed[index] = now;
        } catch (const std::exception& error) {
            part = {};
            std::string text = Join("the animator '", controller->name, "' can't set ", property.part, "/",
                                    property.component, ".", property.field, ": ", error.what());
            if (FirstTime(text)) LogError(text);
        }
    }

    static float ReadPlaced(const Property& property, Moved& part) {
        const SceneObject& object = *part.object;
        switch (property.kind) {
        case PropertyKind::MoveX: return object.LocalPosition().x;
        case PropertyKind::MoveY: return object.LocalPosition().y;
        case PropertyKind::MoveZ: return object.LocalPosition().z;
        case PropertyKind::Turn: return object.LocalRotation().Signed();
        case PropertyKind::ScaleX: return object.LocalScale().x;
        case PropertyKind::ScaleY: return object.LocalScale().y;
        case PropertyKind::Show: return object.IsActiveSelf();
        case PropertyKind::Enabled: return part.component->IsEnabled();
        case PropertyKind::Number: break;
        case PropertyKind::Value:
            part.field->type->write(part.field->In(part.component.Get()), part.placedText);
            return 0;
        }
        const void* field = part.field->In(part.component.Get());
        if (IsFloats(*part.field->type)) {
            if (size_t(property.index) >= part.field->type->size / sizeof(float))
                throw GameError("it has not so many numbers");
            return static_cast<const float*>(field)[property.index];
        }
        std::string text;
        part.field->type->write(field, text);
        return text == "true" ? 1 : text == "false" ? 0 : Json::parse(text).get<float>();
    }

    void Write(size_t index, float value) {
        const Property& property = controller->properties[index];
        Moved& part = moved[index];
        SceneObject& object = *part.object;
        Vec3 place = object.LocalPosition(), scale = object.LocalScale();
        switch (property.kind) {
        case PropertyKind::MoveX: return object.SetLocalPosition({value, place.y, place.z});
        case PropertyKind::MoveY: return object.SetLocalPosition({place.x, value, place.z});
        case PropertyKind::MoveZ: return object.SetLocalPosition({place.x, place.y, value});
        case PropertyKind::Turn: return object.SetLocalRotation(Rotation(value));
        case PropertyKind::ScaleX: return object.SetLocalScale({value, scale.y, scale.z});
        case PropertyKind::ScaleY: return object.SetLocalScale({scale.x, value, scale.z});
        case PropertyKind::Show: return object.SetActive(value >= 0.5f);
        default: break;
        }
        if (!part.component) return;
        if (property.kind == PropertyKind::Enabled) return part.component->SetEnabled(value >= 0.5f);
        const ValueType& type = *part.field->type;
        void* field = part.field->In(part.component.Get());
        if (property.kind == PropertyKind::Value) {
            if (std::exchange(part.shown, int(value)) != int(value))
                type.read(field, controller->values[size_t(value)], &noLinks);
        } else if (IsFloats(type)) {
            static_cast<float*>(field)[property.index] = value;
        } else if (type.kind == ValueType::Kind::Bool) {
            *static_cast<bool*>(field) = value >= 0.5f;
        } else if (type.exact == typeid(double) || type.kind == ValueType::Kind::Rotation) {
            type.read(field, Json(value), &noLinks);
        } else {
            type.read(field, Json(Round(value)), &noLinks);
        }
    }

    void Restore(size_t index) {
        Moved& part = moved[index];
        const Property& property = controller->properties[index];
        part.wasOn = false;
        part.shown = -1;
        if (!part.object) return;
        // Who switched itself off stays off.
        if (property.kind == PropertyKind::Show && part.object == &owner.Object()) return;
        if (property.kind != PropertyKind::Value) return Write(index, owner.placed[index]);
        if (part.component)
            part.field->type->read(part.field->In(part.component.Get()), Json::parse(part.placedText), &noLinks);
    }
    void RestoreAll() {
        for (size_t i = 0; i < moved.size(); ++i)
            if (moved[i].wasOn) Restore(i);
    }

    void Add(const Playing& playing, float weight) {
        float part = playing.state->loop ? float(playing.time - std::floor(playing.time))
                                         : float(std::clamp(playing.time, 0., 1.));
        for (const Controller::Track& track : playing.state->tracks) {
            Moved& property = moved[size_t(track.property)];
            if (!property.object) continue;
            float value = track.curve.At(part), asPlaced = owner.placed[size_t(track.property)];
            switch (controller->properties[size_t(track.property)].kind) {
            case PropertyKind::MoveX:
            case PropertyKind::MoveY:
            case PropertyKind::MoveZ:
            case PropertyKind::Turn: value += asPlaced; break;
            case PropertyKind::ScaleX:
            case PropertyKind::ScaleY: value *= asPlaced; break;
            case PropertyKind::Value:
                if (weight >= 0.5f) property.sum = value, property.weight = 1;
                continue;
            default: break;
            }
            property.sum += weight * value;
            property.weight += weight;
        }
    }

    // Lays what the states of a layer gave over the layers below.
    void Settle(const Playing& playing, float layerWeight) {
        for (const Controller::Track& track : playing.state->tracks) {
            Moved& part = moved[size_t(track.property)];
            if (part.weight == 0) continue;
            if (controller->properties[size_t(track.property)].kind == PropertyKind::Value) {
                if (layerWeight >= 0.5f) part.value = part.sum, part.on = true;
            } else {
                float below = part.on ? part.value : owner.placed[size_t(track.property)];
                part.value = below + layerWeight * (part.sum - part.weight * below);
                part.on = true;
            }
            part.sum = part.weight = 0;
        }
    }

    // Within twice the picture's width and height, so that large figures don't enter it stiff.
    bool IsNearPicture() const {
        Ref<Camera> camera = Camera::Main();
        if (!camera) return true;
        const Vec3 away = owner.Position() - camera->Position();
        const Vec2 half = camera->HalfView(owner.Position().z) * 2;
        return std::abs(away.x) <= half.x && std::abs(away.y) <= half.y;
    }
    // What only the eye misses. Switches and fields of components matter to the game wherever they are.
    static bool IsLook(const Property& property) {
        return property.kind < PropertyKind::Show ||
               (property.kind > PropertyKind::Enabled && property.component.empty());
    }

    void Pose() {
        isNew = false;
        const bool spared = !owner.posesUnseen && !IsNearPicture();
        for (size_t i = 0; i < layers.size(); ++i) {
            LayerRun& layer = layers[i];
            if (!layer.now.state || layer.weight <= 0) continue;
            const float next = layer.next.state ? layer.fade.Part() : 0;
            const float past = layer.past.state ? (1 - next) * (1 - layer.pastFade.Part()) : 0;
            const std::pair<const Playing*, float> parts[] = {
                {&layer.past, past}, {&layer.now, 1 - next - past}, {&layer.next, next}};
            for (auto [playing, weight] : parts)
                if (playing->state) Add(*playing, weight);
            for (auto [playing, weight] : parts)
                if (playing->state) Settle(*playing, layer.weight);
        }
        // What is switched on or off here may switch this animator off in turn.
        for (size_t i = 0; i < moved.size() && live; ++i) {
            Moved& part = moved[i];
            bool on = std::exchange(part.on, false);
            if (on && part.object) {
                part.wasOn = true;
                if (!spared || !IsLook(controller->properties[i])) Write(i, part.value);
            } else if (part.wasOn) {
                Restore(i);
            }
        }
    }

    void Tell(const Controller::Event& event) const {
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
};

// All animators that move, in scene order.
class AnimatorPass {
public:
    static void Join(Animator& animator) {
        animator.Class();
        if (std::find(all.begin(), all.end(), &animator) == all.end()) all.push_back(&animator);
        isSorted = false;
    }
    static void Leave(Animator& animator) {
        auto place = std::find(all.begin(), all.end(), &animator);
        if (place != all.end()) *place = nullptr;
    }

    static void Advance() {
        std::erase(all, nullptr);
        if (!isSorted || std::exchange(order, LifeCycle::SceneOrderVersion()) != LifeCycle::SceneOrderVersion())
            std::sort(all.begin(), all.end(), [](Animator* a, Animator* b) { return LifeCycle::Before(*a, *b); });
        isSorted = true;
        const size_t count = all.size(); // who joins now begins in the next frame
        for (size_t i = 0; i < count; ++i) {
            if (!all[i]) continue;
            Animator& animator = *all[i];
            if (animator.run_->frozen) {
                if (!animator.Object().IsActive()) Thaw(animator);
                continue;
            }
            float seconds = animator.unscaledTime ? Time::UnscaledDelta() : Time::Delta();
            if (seconds > 0 || animator.run_->isNew) animator.Advance(seconds);
        }
        ShowNew();
    }

    static void ShowNew() {
        for (size_t i = 0; i < all.size(); ++i)
            if (all[i] && all[i]->run_->isNew) all[i]->Advance(0);
    }

private:
    // Its object was switched off while the component was.
    static void Thaw(Animator& animator) {
        animator.run_->frozen = false;
        Leave(animator);
        if (animator.keepState) return;
        animator.run_->RestoreAll();
        animator.run_->ToStart();
    }

    static inline std::vector<Animator*> all;
    static inline bool isSorted = true;
    static inline uint32_t order = 0;
};

void Animators::Advance() {
    AnimatorPass::Advance();
}
void Animators::ShowNew() {
    AnimatorPass::ShowNew();
}

Animator::Animator() = default;
Animator::~Animator() {
    if (run_ && (run_->live || run_->frozen)) AnimatorPass::Leave(*this);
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
    AnimatorPass::Join(*this);
}

void Animator::GoDark() {
    Run& run = Running();
    run.live = false;
    run.frozen = Object().IsActive(); // then only the component was switched off
    if (run.frozen) return;
    AnimatorPass::Leave(*this);
    if (keepState) return;
    run.RestoreAll();
    run.ToStart();
}

void Animator::Advance(float seconds) {
    Running();
    std::shared_ptr<Run> run = run_; // what it switches on may give this animator another controller
    if (!run->live) return;
    const size_t first = passed.size();
    if (seconds > 0)
        for (size_t i = 0; i < run->layers.size(); ++i)
            run->Step(run->layers[i], run->controller->layers[i], seconds * speed);
    run->Pose();
    for (size_t i = first; i < passed.size(); ++i) {
        Passed next = passed[i];
        if (next.animator && next.animator->Object().IsActive()) run->Tell(*next.event);
    }
    passed.resize(first);
}

void Animator::SetBool(AnimatorName parameter, bool value) {
    Running().ChangeParameter(parameter, [&](Parameter& found, AnimatorParameter::Kind kind) {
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
    Running().ChangeParameter(parameter, [&](Parameter& found, auto) { found.value = value; });
}
void Animator::SetTrigger(AnimatorName parameter) {
    Running().ChangeParameter(parameter, [](Parameter& found, auto) { found.fired = true; });
}
void Animator::ResetTrigger(AnimatorName parameter) {
    Running().ChangeParameter(parameter, [](Parameter& found, auto) { found.fired = false; });
}
void Animator::ResetTriggers() {
    for (Parameter& parameter : Running().parameters) parameter.fired = false;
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
    const LayerRun* run = Running().Layer(layer);
    return run && run->now.state ? *run->now.state : kNoState;
}
const AnimatorState& Animator::NextState(int layer) const {
    const LayerRun* run = Running().Layer(layer);
    return run && run->next.state ? *run->next.state : kNoState;
}
float Animator::StateTime(int layer) const {
    const LayerRun* run = Running().Layer(layer);
    return run ? float(run->now.time) : 0;
}
bool Animator::IsIn(AnimatorName state, int layer) const {
    const Controller::State* wanted = Running().Expect(state, layer);
    return wanted && wanted == run_->Layer(layer)->now.state;
}
bool Animator::InTransition(int layer) const {
    const LayerRun* run = Running().Layer(layer);
    return run && run->next.state;
}
bool Animator::HasState(AnimatorName state, int layer) const {
    return Running().FindState(state, layer) != nullptr;
}
bool Animator::HasPassed(AnimatorName state, float part, int layer) const {
    const Controller::State* wanted = Running().Expect(state, layer);
    if (!wanted) return true;
    const LayerRun& run = *run_->Layer(layer);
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
void Animator::SetLayerWeight(int layer, float weight) {
    if (Running().Layer(layer)) run_->layers[size_t(layer)].weight = weight;
}
void Animator::Rebind() {
    Run& run = Running();
    run.RestoreAll();
    run.ToStart();
    for (size_t i = 0; i < run.moved.size(); ++i)
        if (!run.moved[i].object) run.Seek(i);
}
