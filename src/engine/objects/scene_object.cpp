#include "engine/log.h"
#include "engine/objects/life_cycle.h"
#include "engine/scenes/scene.h"

namespace {
std::vector<SceneObject*> movedObjects;

// Returns -1 for what is mirrored: there all that is below turns the other way.
float DirectionOfTurns(Vec3 scale) {
    return scale.x * scale.y < 0 ? -1.f : 1.f;
}

// Whatever isn't a number would spread to all that touches the object, and stop the physics.
bool IsNumber(Vec3 value) {
    return std::isfinite(value.x + value.y + value.z);
}
float Divide(float a, float b) {
    return b == 0 ? 0 : a / b;
}

constexpr uint64_t kGap = 1ull << 24;       // between two objects when a scene is numbered
constexpr uint64_t kInsertGap = 1ull << 10; // between objects that are squeezed in later
constexpr uint64_t kNothing = UINT64_MAX;   // behind the last object of a scene
}

uint32_t parentChanges = 0;

// Keeps the objects of a scene numbered in the order of a walk through it, with gaps for later ones.
struct SceneOrder {
    using List = std::vector<std::unique_ptr<SceneObject>>;

    static List& Siblings(SceneObject& object) {
        return object.parent_ ? object.parent_->children_ : object.scene_->roots_;
    }
    static size_t IndexOf(SceneObject& object) {
        List& list = Siblings(object);
        size_t i = list.size() - 1; // from behind, because mostly it has just been appended
        while (list[i].get() != &object) --i;
        return i;
    }
    static std::unique_ptr<SceneObject> TakeOut(SceneObject& object) {
        List& list = Siblings(object);
        auto place = list.begin() + static_cast<ptrdiff_t>(IndexOf(object));
        std::unique_ptr<SceneObject> taken = std::move(*place);
        list.erase(place);
        return taken;
    }
    // Returns the number of the last object in the tree.
    static uint64_t LastNumber(const SceneObject& object) {
        const SceneObject* last = &object;
        while (!last->children_.empty()) last = last->children_.back().get();
        return last->sceneOrder_;
    }
    static size_t Count(const SceneObject& object) {
        size_t count = 1;
        for (const auto& child : object.children_) count += Count(*child);
        return count;
    }
    // Numbers a tree. `last` is the number that was given last.
    static void Number(SceneObject& object, uint64_t& last, uint64_t step) {
        last += step;
        object.sceneOrder_ = last;
        for (const auto& child : object.children_) Number(*child, last, step);
    }
    static void SetScene(SceneObject& object, Scene& scene) {
        object.scene_ = &scene;
        for (const auto& child : object.children_) SetScene(*child, scene);
    }
    // Returns the number of whatever comes before an object in the scene.
    static uint64_t NumberBefore(SceneObject& object) {
        const size_t index = IndexOf(object);
        if (index > 0) return LastNumber(*Siblings(object)[index - 1]);
        return object.parent_ ? object.parent_->sceneOrder_ : 0;
    }
    // Returns the number of what comes after an object and all below it, or kNothing.
    static uint64_t NumberAfter(SceneObject& object) {
        for (SceneObject* each = &object; each; each = each->parent_) {
            const List& siblings = Siblings(*each);
            const size_t next = IndexOf(*each) + 1;
            if (next < siblings.size()) return siblings[next]->sceneOrder_;
        }
        return kNothing;
    }
    // Numbers an object that stands in a new place, with all below it. When there is no room between its neighbours,
    // the whole scene is numbered anew.
    static void Place(SceneObject& object) {
        uint64_t last = NumberBefore(object);
        const uint64_t after = NumberAfter(object);
        if (after == kNothing) return Number(object, last, kGap);
        const uint64_t step = after > last ? (after - last) / (Count(object) + 1) : 0;
        if (step > 0)
            Number(object, last, std::min(step, kInsertGap));
        else
            NumberAll(*object.scene_);
    }
    // Puts an object last below a parent, or without one last among the roots of the scene.
    static void Move(SceneObject& object, SceneObject* parent, Scene& scene) {
        // What becomes part of a template stops running, and the other way round.
        const bool changesKind = scene.isTemplates != object.scene_->isTemplates;
        if (changesKind && object.active_) LifeCycle::Deactivate(object);
        ++parentChanges;
        std::unique_ptr<SceneObject> self = TakeOut(object);
        object.parent_ = parent;
        if (object.scene_ != &scene) SetScene(object, scene);
        Siblings(object).push_back(std::move(self));
        Place(object);
        LifeCycle::SceneOrderChanged();
    }
    static void NumberAll(Scene& scene) {
        uint64_t last = 0;
        for (const auto& root : scene.roots_) Number(*root, last, kGap);
    }
};

void LifeCycle::NumberObjects(Scene& scene) {
    SceneOrder::NumberAll(scene);
}

void LifeCycle::MoveToScene(SceneObject& root, Scene& scene) {
    SceneOrder::Move(root, nullptr, scene);
    FollowSwitches(root);
}

// Solves `world = position + x * xAxis + y * yAxis` for x and y.
Vec3 Placement::ToLocal(Vec3 world) const {
    const Vec2 way = Vec2(world) - Vec2(position);
    const float z = Divide(world.z - position.z, scale.z);
    const float area = xAxis.Cross(yAxis);
    if (area != 0) return {way.Cross(yAxis) / area, xAxis.Cross(way) / area, z};
    // An axis is scaled to nothing, so there is no solution. Each one gets what lies in its own direction.
    return {Divide(way.Dot(xAxis), xAxis.LengthSquared()), Divide(way.Dot(yAxis), yAxis.LengthSquared()), z};
}

SceneObject::SceneObject(std::string name_) : name(std::move(name_)) {}

SceneObject::~SceneObject() {
    if (hasMoved_) std::erase(movedObjects, this);
}

Ref<SceneObject> SceneObject::Make(std::string name, const Ref<SceneObject>& parent) {
    auto owned = std::make_unique<SceneObject>(std::move(name));
    SceneObject& object = *owned;
    object.parent_ = parent.Get();
    object.scene_ = object.parent_ ? object.parent_->scene_ : &Scenes::Active();
    SceneOrder::Siblings(object).push_back(std::move(owned));
    SceneOrder::Place(object);
    LifeCycle::FollowSwitches(object);
    return object;
}

void SceneObject::SetActive(bool active) {
    if (activeSelf_ == active) return;
    activeSelf_ = active;
    LifeCycle::FollowSwitches(*this);
}

bool SceneObject::IsDoomed() const {
    return doomed_ || (parent_ && parent_->IsDoomed());
}

std::string SceneObject::Path() const {
    return parent_ ? parent_->Path() + "/" + name : name;
}

// Sets how the object is placed as seen from its parent, so that `World` returns this placement.
void SceneObject::SetLocalFrom(const Placement& world) {
    const Placement above = parent_ ? parent_->World() : Placement();
    localPosition_ = above.ToLocal(world.position) - Origin();
    localRotation_ = Rotation(DirectionOfTurns(above.scale) * (world.rotation - above.rotation));
    localScale_ = {Divide(world.scale.x, above.scale.x), Divide(world.scale.y, above.scale.y),
                   Divide(world.scale.z, above.scale.z)};
}

// Puts the object below another one or, without one, at the top of its scene.
void SceneObject::SetParent(const Ref<SceneObject>& parent, bool keepWorldPlacement) {
    SceneObject* target = parent.Get();
    if (target == parent_) return;
    const bool isBelowItself = target && target->IsOnOrBelow(*this);
    if (isBelowItself) throw GameError(Join(Path(), " can't be put below itself"));

    const Placement before = World();
    SceneOrder::Move(*this, target, target ? *target->scene_ : *scene_);
    if (keepWorldPlacement) SetLocalFrom(before);
    Moved();
    LifeCycle::FollowSwitches(*this); // the new parent may be off, or the old one was
}

int SceneObject::ChildCount() const {
    int count = 0;
    for (const auto& child : children_)
        if (!child->doomed_) ++count;
    return count;
}

// Those that are being destroyed don't count.
Ref<SceneObject> SceneObject::Child(int index) const {
    int before = 0;
    for (const auto& child : children_) {
        if (child->doomed_) continue;
        if (before == index) return *child;
        ++before;
    }
    throw GameError(Join(Path(), " has no such child"));
}

std::vector<Ref<SceneObject>> SceneObject::Children() const {
    std::vector<Ref<SceneObject>> found;
    for (const auto& child : children_)
        if (!child->doomed_) found.emplace_back(*child);
    return found;
}

void SceneObject::SetSiblingIndex(int index) {
    SceneOrder::List& list = SceneOrder::Siblings(*this);
    auto from = list.begin() + static_cast<ptrdiff_t>(SceneOrder::IndexOf(*this));
    auto to = list.begin() + std::clamp(index, 0, int(list.size()) - 1);
    if (from < to)
        std::rotate(from, from + 1, to + 1);
    else
        std::rotate(to, from, from + 1);
    SceneOrder::Place(*this);
    LifeCycle::SceneOrderChanged();
}

Ref<SceneObject> SceneObject::Root() const {
    const SceneObject* object = this;
    while (object->parent_) object = object->parent_;
    return const_cast<SceneObject&>(*object);
}

// Looks through all that is below, not only through the object's own children.
Ref<SceneObject> SceneObject::FindChild(std::string_view childName, bool inactiveToo) const {
    for (const auto& child : children_) {
        const bool counts = !child->doomed_ && (child->active_ || inactiveToo);
        if (!counts) continue;
        if (child->name == childName) return *child;
        if (Ref<SceneObject> found = child->FindChild(childName, inactiveToo)) return found;
    }
    return {};
}

bool SceneObject::IsBelow(const SceneObject& other) const {
    for (const SceneObject* above = parent_; above; above = above->parent_)
        if (above == &other) return true;
    return false;
}

// Works the placement out when it is first asked for after a move.
const Placement& SceneObject::World() const {
    if (worldKnown_) return world_;
    Vec2 x{localScale_.x, 0}, y{0, localScale_.y};
    if (localRotation_.Degrees() != 0) {
        x = localRotation_ * x;
        y = localRotation_ * y;
    }
    if (parent_) {
        const Placement& above = parent_->World();
        world_.position = above.ToWorld(localPosition_ + Origin());
        world_.xAxis = above.xAxis * x.x + above.yAxis * x.y;
        world_.yAxis = above.xAxis * y.x + above.yAxis * y.y;
        world_.rotation = above.rotation + DirectionOfTurns(above.scale) * localRotation_.Degrees();
        world_.scale = {above.scale.x * localScale_.x, above.scale.y * localScale_.y, above.scale.z * localScale_.z};
    } else {
        world_ = {localPosition_, x, y, localRotation_.Degrees(), localScale_};
    }
    worldKnown_ = true;
    return world_;
}

// Forgets where an object and all below it are in the world, until somebody asks. Those that the physics watches are
// listed for it. It asks for their placement whenever it takes the list, so that it misses no move.
void SceneObject::Moved() {
    const bool isForgotten = !worldKnown_; // then that of all below it is, too
    if (isForgotten) return;
    worldKnown_ = false;
    if (watchesMoves_ && !hasMoved_) {
        hasMoved_ = true;
        movedObjects.push_back(this);
    }
    for (const auto& child : children_) child->Moved();
}

Vec3 SceneObject::Origin() const {
    const PlaceInParent* place = place_.Get();
    return place ? Vec3(place->Origin()) : Vec3();
}

void SceneObject::PlaceAnew() {
    Moved();
}

void SceneObject::SetPosition(Vec3 position) {
    SetLocalPosition(parent_ ? parent_->World().ToLocal(position) - Origin() : position);
}

void SceneObject::SetWorldRotation(Rotation rotation) {
    if (!parent_) return SetLocalRotation(rotation);
    const Placement& above = parent_->World();
    SetLocalRotation(Rotation(DirectionOfTurns(above.scale) * (rotation.Degrees() - above.rotation)));
}

void SceneObject::SetLocalPosition(Vec3 position) {
    if (localPosition_ == position) return;
    if (!IsNumber(position)) return LogError(Path(), ": its place is not a number");
    localPosition_ = position;
    Moved();
}
void SceneObject::SetLocalRotation(Rotation rotation) {
    if (localRotation_ == rotation) return;
    localRotation_ = Rotation(rotation.Degrees());
    Moved();
}
void SceneObject::SetLocalScale(Vec3 scale) {
    if (localScale_ == scale) return;
    if (!IsNumber(scale)) return LogError(Path(), ": its size is not a number");
    localScale_ = scale;
    Moved();
}

// Adds a component, which `LifeCycle` then brings to life.
Component& SceneObject::Attach(std::unique_ptr<Component> component) {
    component->object_ = this;
    if (auto* place = As<PlaceInParent>(component.get())) {
        place_ = {place, *component};
        Moved();
    }
    components_.push_back(std::move(component));
    return *components_.back();
}

Component& SceneObject::AddComponent(const ClassInfo& info) {
    if (!info.make) throw GameError(Join("the class ", info.name, " is abstract and can't be added to ", Path()));
    Component& component = Attach(info.make());
    LifeCycle::Attached(component);
    return component;
}

// From now on the physics is told when the object has moved.
void WatchMoves(SceneObject& object) {
    object.watchesMoves_ = true;
    // Lists it as moved at once, because the physics hasn't seen it anywhere yet. `Moved` notices a change only where
    // the placement is known, so `World` works it out first.
    object.World();
    object.Moved();
}

void TakeMovedObjects(std::vector<SceneObject*>& moved) {
    moved.clear();
    moved.swap(movedObjects);
    for (SceneObject* object : moved) {
        object->hasMoved_ = false;
        object->World(); // known again, so that the next move is noticed
    }
}

// Copies a tree: first every double exists, then the fields are copied, so that references can point to doubles.
class CopyPass {
public:
    static std::unique_ptr<SceneObject> Copy(SceneObject& original) {
        struct Cleanup {
            SceneObject& original;
            ~Cleanup() { Forget(original); }
        } cleanup{original};
        std::unique_ptr<SceneObject> copy = Double(original, nullptr);
        Fill(original);
        return copy;
    }

private:
    // Copies a tree, with components as they are constructed. Each original notes its copy until `Forget`.
    static std::unique_ptr<SceneObject> Double(SceneObject& original, SceneObject* parent) {
        auto copy = std::make_unique<SceneObject>(original.name);
        original.copy = copy.get();
        copy->tag = original.tag;
        copy->layer = original.layer;
        copy->parent_ = parent;
        copy->activeSelf_ = original.activeSelf_;
        copy->localPosition_ = original.localPosition_;
        copy->localRotation_ = original.localRotation_;
        copy->localScale_ = original.localScale_;
        copy->components_.reserve(original.components_.size());
        for (const auto& component : original.components_) {
            if (component->doomed_) continue;
            std::unique_ptr<Component> twin = component->Class().make();
            twin->class_ = component->class_;
            twin->enabled_ = component->enabled_;
            component->copy = twin.get();
            copy->Attach(std::move(twin));
        }
        copy->children_.reserve(original.children_.size());
        for (const auto& child : original.children_)
            if (!child->doomed_) copy->children_.push_back(Double(*child, copy.get()));
        return copy;
    }
    // Copies the fields of all components.
    static void Fill(SceneObject& original) {
        for (const auto& component : original.components_)
            if (component->copy) component->Class().Fields().Copy(component->copy, component.get());
        for (const auto& child : original.children_)
            if (child->copy) Fill(*child);
    }
    static void Forget(SceneObject& original) {
        original.copy = nullptr;
        for (const auto& component : original.components_) component->copy = nullptr;
        for (const auto& child : original.children_) Forget(*child);
    }

public:
    static SceneObject& Place(std::unique_ptr<SceneObject> owned, const Ref<SceneObject>& parent) {
        SceneObject& copy = *owned;
        copy.name += "(Clone)";
        copy.parent_ = parent.Get();
        Scene& scene = copy.parent_ ? *copy.parent_->scene_ : Scenes::Active();
        SceneOrder::SetScene(copy, scene);
        SceneOrder::Siblings(copy).push_back(std::move(owned));
        SceneOrder::Place(copy);
        return copy;
    }
};

Ref<SceneObject> Instantiate(const Ref<SceneObject>& original, const Ref<SceneObject>& parent) {
    SceneObject& copy = CopyPass::Place(CopyPass::Copy(*original), parent);
    LifeCycle::FollowSwitches(copy);
    return copy;
}

Ref<SceneObject> Instantiate(const Ref<SceneObject>& original, Vec3 position, Rotation rotation,
                             const Ref<SceneObject>& parent) {
    SceneObject& copy = CopyPass::Place(CopyPass::Copy(*original), parent);
    copy.SetPosition(position);
    copy.SetWorldRotation(rotation);
    LifeCycle::FollowSwitches(copy);
    return copy;
}

void Destroy(const Ref<SceneObject>& object, float delay) {
    if (!object) return;
    if (delay > 0)
        LifeCycle::DoomLater(*object, delay);
    else
        LifeCycle::Doom(*object);
}

void DestroyComponent(const Ref<Component>& component, float delay) {
    if (!component) return;
    if (delay > 0)
        LifeCycle::DoomLater(*component, delay);
    else
        LifeCycle::Doom(*component);
}

void DestroyNow(const Ref<SceneObject>& object) {
    if (object) LifeCycle::TakeApart(*object);
}

void DestroyNow(const Ref<Component>& component) {
    if (component) LifeCycle::TakeApart(*component);
}
