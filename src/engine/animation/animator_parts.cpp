// What the clips of an animator move: each property of each part, from where content has placed it.
#include "engine/animation/animator_run.h"
#include "engine/log.h"
#include "engine/render/camera.h"

namespace {
// Stands for the links of content, since a clip can't set references.
class NoLinks : public ContentLinks {
    Thing* Find(const Json&, std::string_view) const override { return nullptr; }
} const noLinks;

// The values of a field that is made of floats lie one behind the other.
bool IsFloats(const ValueType& type) {
    using Kind = ValueType::Kind;
    return type.exact == typeid(float) || type.kind == Kind::Vector || type.kind == Kind::Color;
}
}

Ref<SceneObject> Animator::Run::FindPart(SceneObject& top, std::string_view path) {
    Ref<SceneObject> part = top;
    while (part && !path.empty()) {
        std::string_view step = path.substr(0, path.find('/'));
        path.remove_prefix(std::min(path.size(), step.size() + 1));
        if (step != ".") part = part->FindChild(step);
    }
    return part;
}

void Animator::Run::FindParts() {
    if (std::exchange(owner.placedFor, owner.controller) != owner.controller) owner.placed.clear();
    moved.assign(controller ? controller->properties.size() : 0, {});
    owner.placed.resize(moved.size(), std::numeric_limits<float>::quiet_NaN());
    for (size_t i = 0; i < moved.size(); ++i) Seek(i, !std::isnan(owner.placed[i]));
}

void Animator::Run::SeekMissing() {
    for (size_t i = 0; i < moved.size(); ++i)
        if (!moved[i].object) Seek(i);
}

// `known`: how it was placed is known already. A copy of a living figure brings that along, because the figure
// stood in some pose when it was copied.
void Animator::Run::Seek(size_t index, bool known) {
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

float Animator::Run::ReadPlaced(const Property& property, Moved& part) {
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
    case PropertyKind::Value: part.field->type->write(part.field->In(part.component.Get()), part.placedText); return 0;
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

void Animator::Run::Write(size_t index, float value) {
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

void Animator::Run::Restore(size_t index) {
    Moved& part = moved[index];
    const Property& property = controller->properties[index];
    part.wasOn = false;
    part.shown = -1;
    if (!part.object) return;
    // An object that switched itself off stays off.
    if (property.kind == PropertyKind::Show && part.object == &owner.Object()) return;
    if (property.kind != PropertyKind::Value) return Write(index, owner.placed[index]);
    if (part.component)
        part.field->type->read(part.field->In(part.component.Get()), Json::parse(part.placedText), &noLinks);
}

void Animator::Run::RestoreAll() {
    for (size_t i = 0; i < moved.size(); ++i)
        if (moved[i].wasOn) Restore(i);
}

void Animator::Run::Pose() {
    isNew = false;
    const bool spared = !owner.posesUnseen && !IsNearPicture();
    for (size_t i = 0; i < layers.size(); ++i) {
        LayerRun& layer = layers[i];
        if (!layer.now.state) continue;
        const float next = layer.next.state ? layer.fade.Part() : 0;
        const float past = layer.past.state ? (1 - next) * (1 - layer.pastFade.Part()) : 0;
        const std::pair<const Playing*, float> parts[] = {
            {&layer.past, past}, {&layer.now, 1 - next - past}, {&layer.next, next}};
        for (auto [playing, weight] : parts)
            if (playing->state) Add(*playing, weight);
        for (auto [playing, weight] : parts)
            if (playing->state) Settle(*playing);
    }
    // A part that is switched on or off here may switch this animator off in turn.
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

void Animator::Run::Add(const Playing& playing, float weight) {
    float part =
        playing.state->loop ? float(playing.time - std::floor(playing.time)) : float(std::clamp(playing.time, 0., 1.));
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
void Animator::Run::Settle(const Playing& playing) {
    for (const Controller::Track& track : playing.state->tracks) {
        Moved& part = moved[size_t(track.property)];
        if (part.weight == 0) continue;
        if (controller->properties[size_t(track.property)].kind == PropertyKind::Value) {
            part.value = part.sum;
        } else {
            float below = part.on ? part.value : owner.placed[size_t(track.property)];
            part.value = part.sum + (1 - part.weight) * below;
        }
        part.on = true;
        part.sum = part.weight = 0;
    }
}

// Returns whether the figure is within twice the picture's width and height: large ones must not enter it stiff.
bool Animator::Run::IsNearPicture() const {
    Ref<Camera> camera = Camera::Main();
    if (!camera) return true;
    const Vec3 away = owner.Position() - camera->Position();
    const Vec2 half = camera->HalfView(owner.Position().z) * 2;
    return std::abs(away.x) <= half.x && std::abs(away.y) <= half.y;
}

// Returns true for what only the eye would miss. Switches and fields of components matter to the game wherever they
// are.
bool Animator::Run::IsLook(const Property& property) {
    return property.kind < PropertyKind::Show || (property.kind > PropertyKind::Enabled && property.component.empty());
}
