#pragma once
// The second half of component.h, which is the header to include.

// Where an object is in the world, worked out from its own placement and those above it.
struct Placement {
    Vec3 position;
    Vec2 xAxis{1, 0}, yAxis{0, 1}; // what the object's own axes look like in the world
    float rotation = 0;            // degrees; counted backwards below a mirrored object
    Vec3 scale{1, 1, 1};

    Vec3 ToWorld(Vec3 local) const {
        Vec2 flat = xAxis * local.x + yAxis * local.y;
        return {position.x + flat.x, position.y + flat.y, position.z + scale.z * local.z};
    }
    Vec3 ToLocal(Vec3 world) const; // an axis scaled to nothing gives 0
};

// A component that moves the origin of its object's local position. Widgets use it to anchor to their parent's edges.
class PlaceInParent {
public:
    virtual ~PlaceInParent() = default;
    virtual Vec2 Origin() const = 0; // in the parent's units
};

class SceneObject final : public Thing {
public:
    std::string name;
    std::string tag;
    int layer = 0; // 0 to 31

    explicit SceneObject(std::string name);
    ~SceneObject() override;
    // Makes an empty object in the active scene, or below a parent.
    static Ref<SceneObject> Make(std::string name, const Ref<SceneObject>& parent = {});

    bool IsActive() const { return active_; }         // this object and all above it are switched on
    bool IsActiveSelf() const { return activeSelf_; } // its own switch
    void SetActive(bool active);
    bool IsDoomed() const; // its destruction, or that of something above it, was asked for
    Scene& GetScene() const { return *scene_; }
    std::string Path() const; // for messages: "Room/Gate/Lamp"

    Ref<SceneObject> Parent() const { return parent_; }
    void SetParent(const Ref<SceneObject>& parent, bool keepWorldPlacement = true);
    int ChildCount() const;
    Ref<SceneObject> Child(int index) const; // throws when there is none
    std::vector<Ref<SceneObject>> Children() const;
    // Visits the children without allocating. `call` must not add, remove or reorder them.
    template <class Call> void EachChild(const Call& call) const {
        for (const auto& child : children_)
            if (!child->doomed_) call(*child);
    }
    void SetSiblingIndex(int index);
    Ref<SceneObject> Root() const;
    // Depth first, without this object itself.
    Ref<SceneObject> FindChild(std::string_view childName, bool inactiveToo = true) const;
    bool IsBelow(const SceneObject& other) const;
    bool IsOnOrBelow(const SceneObject& other) const { return this == &other || IsBelow(other); }
    uint64_t SceneOrder() const { return sceneOrder_; } // grows from each object of a scene to the next

    // Placement. World rotation counts backwards below a mirrored object, so that both sides aim alike.
    Vec3 Position() const { return World().position; }
    Rotation WorldRotation() const { return Rotation(World().rotation); }
    Vec3 WorldScale() const { return World().scale; }
    const Placement& World() const;
    void SetPosition(Vec3 position);
    void SetWorldRotation(Rotation rotation);
    Vec3 LocalPosition() const { return localPosition_; }
    Rotation LocalRotation() const { return localRotation_; }
    Vec3 LocalScale() const { return localScale_; }
    void SetLocalPosition(Vec3 position);
    void SetLocalRotation(Rotation rotation);
    void SetLocalScale(Vec3 scale);
    void PlaceAnew(); // recomputes the placement of this object and its children; call after an Origin changed

    // Components, by class, base class or interface. Searches below and above start with this object and skip what is
    // inactive unless asked; the look-up on this one object does not care.
    template <class T> Ref<T> GetComponent() const {
        for (const auto& component : components_)
            if (T* found = component->doomed_ ? nullptr : As<T>(component.get())) return {found, *component};
        return {};
    }
    template <class T> std::vector<Ref<T>> GetComponents() const {
        std::vector<Ref<T>> found;
        Collect(found);
        return found;
    }
    template <class T> Ref<T> GetComponentInChildren(bool inactiveToo = false) const {
        if (!inactiveToo && !active_) return {};
        if (Ref<T> own = GetComponent<T>()) return own;
        for (const auto& child : children_)
            if (!child->doomed_)
                if (Ref<T> found = child->GetComponentInChildren<T>(inactiveToo)) return found;
        return {};
    }
    template <class T> std::vector<Ref<T>> GetComponentsInChildren(bool inactiveToo = false) const {
        std::vector<Ref<T>> found;
        CollectBelow(found, inactiveToo);
        return found;
    }
    template <class T> Ref<T> GetComponentInParent(bool inactiveToo = false) const {
        for (const SceneObject* object = this; object; object = object->parent_)
            if (inactiveToo || object->active_)
                if (Ref<T> found = object->GetComponent<T>()) return found;
        return {};
    }
    template <class T> void CollectBelow(std::vector<Ref<T>>& found, bool inactiveToo) const {
        if (doomed_ || (!inactiveToo && !active_)) return;
        Collect(found);
        for (const auto& child : children_) child->CollectBelow(found, inactiveToo);
    }
    // Without a snapshot, for passes of the engine that must not allocate: `visit` may not add or destroy anything.
    template <class T, class Visit> void VisitComponents(const Visit& visit) const {
        for (const auto& component : components_)
            if (T* match = As<T>(component.get())) visit(*match);
    }
    template <class T, class Visit> void VisitBelow(const Visit& visit) const {
        VisitComponents<T>(visit);
        for (const auto& child : children_) child->template VisitBelow<T>(visit);
    }
    template <class T> Ref<T> AddComponent() { return Ref<T>::Trusted(&AddComponent(ClassInfo::Of(typeid(T)))); }
    Component& AddComponent(const ClassInfo& info);

private:
    friend class Component;
    friend class LifeCycle;
    friend class CopyPass;
    friend class GraphBuilder;
    friend class Scene;
    friend class StepList;
    friend struct SceneOrder;
    friend void TakeMovedObjects(std::vector<SceneObject*>& moved);
    friend void WatchMoves(SceneObject& object);

    template <class T> void Collect(std::vector<Ref<T>>& found) const {
        for (const auto& component : components_)
            if (T* match = component->doomed_ ? nullptr : As<T>(component.get())) found.push_back({match, *component});
    }
    void Moved();
    Vec3 Origin() const;
    void SetLocalFrom(const Placement& world);
    Component& Attach(std::unique_ptr<Component> component);

    Scene* scene_ = nullptr;
    SceneObject* parent_ = nullptr;
    std::vector<std::unique_ptr<SceneObject>> children_;
    std::vector<std::unique_ptr<Component>> components_;
    Ref<PlaceInParent> place_;
    uint64_t sceneOrder_ = 0;
    Vec3 localPosition_, localScale_{1, 1, 1};
    Rotation localRotation_{0};
    mutable Placement world_;
    mutable bool worldKnown_ = false;
    bool activeSelf_ = true, active_ = false, doomed_ = false;
    bool watchesMoves_ = false, hasMoved_ = false;
};

// For the physics: a watched object is listed when it or one of its parents has moved.
void WatchMoves(SceneObject& object);
void TakeMovedObjects(std::vector<SceneObject*>& moved); // swaps that list with the empty `moved`
extern uint32_t parentChanges;                           // counts every SetParent

// Copies a template or a living object: described fields as they are now, everything else as constructed. References
// inside the copied tree point into the copy. Created and Enabled run inside the call, Start later.
Ref<SceneObject> Instantiate(const Ref<SceneObject>& original,
                             const Ref<SceneObject>& parent = {}); // keeps local values
Ref<SceneObject> Instantiate(const Ref<SceneObject>& original, Vec3 position, Rotation rotation = Rotation(0),
                             const Ref<SceneObject>& parent = {});
template <class T, class... Place>
requires std::derived_from<T, Component> Ref<T> Instantiate(const Ref<T>& original, Place... place) {
    Ref<SceneObject> copy = Instantiate(Ref<SceneObject>(original->Object()), place...);
    return copy->GetComponent<T>();
}

// Destroys the object before the frame is drawn; searches skip it at once. `delay` is in seconds of game time.
void Destroy(const Ref<SceneObject>& object, float delay = 0);
void DestroyComponent(const Ref<Component>& component, float delay = 0);
void DestroyNow(const Ref<SceneObject>& object);
void DestroyNow(const Ref<Component>& component);
// Keeps the object alive when its scene is unloaded.
void KeepAcrossScenes(const Ref<SceneObject>& object);
