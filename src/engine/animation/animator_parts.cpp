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

// Returns what a field holds, as content writes it.
std::string FieldAsText(const Field& field, const Component& component) {
    std::string text;
    field.type->write(field.In(&component), text);
    return text;
}

// Returns one of the floats of a field, such as the green of a colour.
float ReadFloat(const Field& field, const Component& component, int index) {
    const size_t count = field.type->size / sizeof(float);
    if (size_t(index) >= count) throw GameError("it has not so many numbers");
    return static_cast<const float*>(field.In(&component))[index];
}

// Reads a number of a field. Only one that is made of floats has several, and any other may also be a switch.
float ReadNumber(const Field& field, const Component& component, int index) {
    if (IsFloats(*field.type)) return ReadFloat(field, component, index);
    const std::string text = FieldAsText(field, component);
    if (text == "true") return 1;
    if (text == "false") return 0;
    return Json::parse(text).get<float>();
}

// Gives a field what content would write there.
void SetField(const Field& field, Component& component, const Json& content) {
    field.type->read(field.In(&component), content, &noLinks);
}

// A switch comes as a number, too, which in a fade lies between off and on.
bool IsOn(float value) {
    return value >= 0.5f;
}

// Sets one number of a field. ReadNumber has read it before, so there is one at `index`.
void WriteNumber(const Field& field, Component& component, int index, float number) {
    const ValueType& type = *field.type;
    void* value = field.In(&component);
    const bool takesFractions = type.exact == typeid(double) || type.kind == ValueType::Kind::Rotation;
    if (IsFloats(type))
        static_cast<float*>(value)[index] = number;
    else if (type.kind == ValueType::Kind::Bool)
        *static_cast<bool*>(value) = IsOn(number);
    else
        SetField(field, component, takesFractions ? Json(number) : Json(Round(number)));
}

// Returns the component that a property names, or, without a name, the first that has its field.
Ref<Component> FindComponent(const SceneObject& object, const AnimatorController::Property& property) {
    const std::vector<Ref<Component>> components = object.GetComponents<Component>();
    if (property.component.empty()) {
        for (const Ref<Component>& component : components)
            if (component->Class().Fields().Find(property.field)) return component;
        return {};
    }
    const ClassInfo* named = ClassInfo::Find(property.component);
    for (const Ref<Component>& component : components)
        if (named && component->Class().IsA(*named)) return component;
    return {};
}

constexpr float kNotYetKnown = std::numeric_limits<float>::quiet_NaN(); // how a part is placed

bool IsInComponent(AnimatorController::Property::Kind kind) {
    using Kind = AnimatorController::Property::Kind;
    return kind == Kind::Enabled || kind == Kind::Number || kind == Kind::Value;
}

// Clips count places and turns from how content has placed the part, and sizes as so many times its own.
float FromPlaced(AnimatorController::Property::Kind kind, float placed, float value) {
    using Kind = AnimatorController::Property::Kind;
    switch (kind) {
    case Kind::MoveX:
    case Kind::MoveY:
    case Kind::MoveZ:
    case Kind::Turn: return placed + value;
    case Kind::ScaleX:
    case Kind::ScaleY: return placed * value;
    default: return value;
    }
}
}

// Follows a path such as "body/arm" from an object down. "." is the object itself.
Ref<SceneObject> Animator::Run::FindPart(SceneObject& top, std::string_view path) {
    Ref<SceneObject> part = top;
    while (part && !path.empty()) {
        std::string_view step = path.substr(0, path.find('/'));
        path.remove_prefix(std::min(path.size(), step.size() + 1));
        if (step != ".") part = part->FindChild(step);
    }
    return part;
}

// Finds all that the clips move, and remembers how it is placed.
void Animator::Run::FindParts() {
    const bool arePlacesOfOtherController = owner.placedFor != owner.controller;
    if (arePlacesOfOtherController) owner.placed.clear();
    owner.placedFor = owner.controller;
    moved.assign(controller ? controller->properties.size() : 0, {});
    owner.placed.resize(moved.size(), kNotYetKnown);
    for (size_t i = 0; i < moved.size(); ++i)
        if (const std::optional<float> now = Connect(i)) RememberPlaced(i, *now);
}

// A copy of a living figure has `placed` from that figure. What it has now is only a pose, which must be given back.
void Animator::Run::RememberPlaced(size_t index, float now) {
    const bool isKnownFromFigure = !std::isnan(owner.placed[index]);
    if (isKnownFromFigure)
        moved[index].isChanged = true;
    else
        owner.placed[index] = now;
}

void Animator::Run::FindMissingParts() {
    for (size_t i = 0; i < moved.size(); ++i) FindIfMissing(i);
}

void Animator::Run::FindIfMissing(size_t index) {
    if (moved[index].object) return;
    if (const std::optional<float> now = Connect(index)) owner.placed[index] = *now;
}

// Returns where a property is now. The result has no object when the part, the component or the field is missing.
Animator::Run::Moved Animator::Run::Locate(const Property& property) const {
    Moved found;
    const Ref<SceneObject> object = FindPart(owner.Object(), property.part);
    if (!object) return {};
    if (IsInComponent(property.kind)) {
        found.component = FindComponent(*object, property);
        if (!found.component) return {};
        found.field = found.component->Class().Fields().Find(property.field);
        const bool needsField = property.kind != PropertyKind::Enabled;
        if (!found.field && needsField) return {};
    }
    found.object = object;
    return found;
}

// Finds what a property moves, and returns the number that it has now; nothing when it is missing or can't be read.
std::optional<float> Animator::Run::Connect(size_t index) {
    const Property& property = controller->properties[index];
    Moved& part = moved[index];
    part = Locate(property);
    if (!part.object) return {};
    try {
        const bool isPictureOrText = property.kind == PropertyKind::Value; // its number is always 0
        if (isPictureOrText) part.placedText = FieldAsText(*part.field, *part.component);
        return Read(property, part);
    } catch (const std::exception& error) {
        part = {}; // so nothing will try to set it
        ReportUnreadable(property, error.what());
        return {};
    }
}

void Animator::Run::ReportUnreadable(const Property& property, const char* reason) const {
    const std::string text = Join("the animator '", controller->name, "' can't set ", property.part, "/",
                                  property.component, ".", property.field, ": ", reason);
    if (FirstTime(text)) LogError(text);
}

float Animator::Run::Read(const Property& property, const Moved& part) {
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
    case PropertyKind::Number: return ReadNumber(*part.field, *part.component, property.index);
    case PropertyKind::Value: break; // no number
    }
    return 0;
}

// Gives what a property moves this value. The object must exist, while a component may have been destroyed.
void Animator::Run::Write(size_t index, float value) {
    const Property& property = controller->properties[index];
    Moved& part = moved[index];
    if (!IsInComponent(property.kind))
        WriteInObject(property.kind, *part.object, value);
    else if (part.component)
        WriteInComponent(property, part, value);
}

// Places, turns or sizes an object, or switches it on or off.
void Animator::Run::WriteInObject(PropertyKind kind, SceneObject& object, float value) {
    const Vec3 position = object.LocalPosition(), scale = object.LocalScale();
    switch (kind) {
    case PropertyKind::MoveX: return object.SetLocalPosition({value, position.y, position.z});
    case PropertyKind::MoveY: return object.SetLocalPosition({position.x, value, position.z});
    case PropertyKind::MoveZ: return object.SetLocalPosition({position.x, position.y, value});
    case PropertyKind::Turn: return object.SetLocalRotation(Rotation(value));
    case PropertyKind::ScaleX: return object.SetLocalScale({value, scale.y, scale.z});
    case PropertyKind::ScaleY: return object.SetLocalScale({scale.x, value, scale.z});
    case PropertyKind::Show: return object.SetActive(IsOn(value));
    default: return; // the others are in a component
    }
}

void Animator::Run::WriteInComponent(const Property& property, Moved& part, float value) const {
    switch (property.kind) {
    case PropertyKind::Enabled: return part.component->SetEnabled(IsOn(value));
    case PropertyKind::Number: return WriteNumber(*part.field, *part.component, property.index, value);
    default: return ShowValue(part, int(value)); // a picture or text, by its number in the controller's `values`
    }
}

// Gives a field one of the controller's `values`, such as a picture. To read one costs time, so it is done once.
void Animator::Run::ShowValue(Moved& part, int value) const {
    if (part.shownValue == value) return;
    part.shownValue = value;
    SetField(*part.field, *part.component, controller->values[size_t(value)]);
}

// Puts a property back to how content has placed it.
void Animator::Run::Restore(size_t index) {
    const Property& property = controller->properties[index];
    Moved& part = moved[index];
    part.isChanged = false;
    part.shownValue.reset();
    const bool isOwnSwitch = property.kind == PropertyKind::Show && part.object == &owner.Object();
    if (!part.object || isOwnSwitch) return; // an object that switched itself off stays off
    if (property.kind != PropertyKind::Value)
        Write(index, owner.placed[index]);
    else if (part.component)
        SetField(*part.field, *part.component, Json::parse(part.placedText));
}

void Animator::Run::RestoreAll() {
    for (size_t i = 0; i < moved.size(); ++i)
        if (moved[i].isChanged) Restore(i);
}

// Moves the parts to where the playing states want them, and puts back those that no state moves any more.
void Animator::Run::Pose() {
    awaitsPose = false;
    for (const LayerRun& layer : layers)
        if (layer.current.state) BlendLayer(layer);

    const bool skipsLooks = !owner.posesUnseen && !IsNearPicture();
    // A part that is switched on or off here may switch this animator off in turn: then the rest stays as it is.
    for (size_t i = 0; i < moved.size() && IsLive(); ++i) Apply(i, skipsLooks);
}

// Gives a property what the layers want for it in this pose, or puts it back when they want nothing any more. Far from
// the picture `skipsLooks` saves the time for what only the eye would miss.
void Animator::Run::Apply(size_t index, bool skipsLooks) {
    Moved& part = moved[index];
    const std::optional<float> wanted = part.wanted;
    part.wanted.reset(); // the next pose begins from nothing
    if (wanted && part.object) {
        part.isChanged = true; // so that it is put back once no layer moves it
        const bool isSkipped = skipsLooks && IsOnlySeen(controller->properties[index]);
        if (!isSkipped) Write(index, *wanted);
    } else if (part.isChanged) {
        Restore(index);
    }
}

// Mixes the states that a layer shows at once, and lays the result over the layers below.
void Animator::Run::BlendLayer(const LayerRun& layer) {
    const float nextShare = layer.next.state ? layer.transition.Part() : 0;
    const float lingeringShare = layer.lingering.state ? (1 - nextShare) * (1 - layer.lingeringFade.Part()) : 0;
    const float currentShare = 1 - nextShare - lingeringShare;
    if (layer.lingering.state) AddToLayer(layer.lingering, lingeringShare);
    AddToLayer(layer.current, currentShare);
    if (layer.next.state) AddToLayer(layer.next, nextShare);

    for (const Playing* playing : {&layer.lingering, &layer.current, &layer.next}) {
        if (!playing->state) continue;
        for (const Controller::Track& track : playing->state->tracks) LayOverLowerLayers(size_t(track.property));
    }
}

// Adds what a state wants for its parts to what the other states of the layer want. `share` is its part of the layer.
void Animator::Run::AddToLayer(const Playing& playing, float share) {
    const double time = playing.time;
    const double clipTime = playing.state->loop ? time - std::floor(time) : std::clamp(time, 0., 1.);
    for (const Controller::Track& track : playing.state->tracks) {
        const auto index = size_t(track.property);
        Moved& part = moved[index];
        if (!part.object) continue;
        const PropertyKind kind = controller->properties[index].kind;
        const float value = track.curve.At(float(clipTime));
        if (kind == PropertyKind::Value)
            part.ChooseInLayer(value, share);
        else
            part.MixIntoLayer(FromPlaced(kind, owner.placed[index], value), share);
    }
}

// Lays what the states of a layer want for a part over what the layers below want. Each of these states calls this for
// the parts that it moves, and the first one does it for all.
void Animator::Run::LayOverLowerLayers(size_t index) {
    Moved& part = moved[index];
    if (part.IsLayerDone()) return;
    const float below = part.wanted.value_or(owner.placed[index]);
    part.wanted = part.FinishLayer(below);
}

// Returns whether the figure is within twice the picture's width and height: large ones must not enter it stiff.
bool Animator::Run::IsNearPicture() const {
    Ref<Camera> camera = Camera::Main();
    if (!camera) return true;
    const Vec3 away = owner.Position() - camera->Position();
    const Vec2 reach = camera->HalfView(owner.Position().z) * 2;
    return std::abs(away.x) <= reach.x && std::abs(away.y) <= reach.y;
}

// Returns whether only the eye would miss it. Switches and fields of components matter to the game wherever they are.
bool Animator::Run::IsOnlySeen(const Property& property) {
    const bool isTintOrSprite = property.component.empty(); // clips name the component of any other field
    switch (property.kind) {
    case PropertyKind::Show:
    case PropertyKind::Enabled: return false;
    case PropertyKind::Number:
    case PropertyKind::Value: return isTintOrSprite;
    default: return true; // a place, a turn or a size
    }
}
