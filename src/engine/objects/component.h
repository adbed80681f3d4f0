#pragma once
#include "engine/objects/class_info.h"
#include "engine/objects/routine.h"

class Collider;
struct Collision;
class Scene;

constexpr bool kInactiveToo = true; // for searches, which otherwise skip what is inactive

// Base of everything that gives an object behaviour. A new one needs a class, FIELDS and COMPONENT(Class); see
// README.md in src/engine for when each step runs.
class Component : public Thing {
public:
    // Once, when the object is first active; everything loaded with it exists and is filled in by then.
    virtual void Created() {}
    virtual void Enabled() {}
    // Runs once before the first of the steps below, never inside the call that created the component. It is public
    // because some classes are also started by hand; a class that must not start twice guards against that itself.
    virtual void Start() {}
    virtual void Started() {} // directly after the whole Start, that of the most derived class included
    virtual void FixedUpdate() {}
    virtual void Update() {}
    virtual void LateUpdate() {} // after the animators, so it may overwrite what they posed
    virtual void Disabled() {}
    virtual void Destroyed() {}

    // Contacts reach disabled components too.
    virtual void TriggerEntered(const Ref<Collider>& other) { (void)other; }
    virtual void TriggerLeft(const Ref<Collider>& other) { (void)other; }
    virtual void Collided(const Collision& collision) { (void)collision; }
    virtual void ParticlesTouched(const Ref<Collider>& other) { (void)other; }

    virtual void FocusChanged(bool hasFocus) { (void)hasFocus; }
    virtual bool QuitRequested() { return true; } // false refuses
    virtual void Quitting() {}

    Component();
    ~Component() override;

    // Throws for a free-standing component, such as a record that was read to look things up.
    SceneObject& Object() const;
    bool HasObject() const { return object_ != nullptr; }
    const ClassInfo& Class() const;

    bool IsEnabled() const { return enabled_; }
    void SetEnabled(bool enabled);
    bool IsActiveAndEnabled() const;

    // Shortcuts to the functions of this component's object.
    const std::string& Name() const;
    Vec3 Position() const;
    void SetPosition(Vec3 position);
    template <class T> Ref<T> GetComponent() const;
    template <class T> std::vector<Ref<T>> GetComponents() const;
    template <class T> Ref<T> GetComponentInChildren(bool inactiveToo = false) const;
    template <class T> std::vector<Ref<T>> GetComponentsInChildren(bool inactiveToo = false) const;
    template <class T> Ref<T> GetComponentInParent(bool inactiveToo = false) const;

    // Runs at once up to its first wait, then belongs to this component's object.
    RoutineId StartRoutine(Routine routine);
    // The same, but while the object is off it sleeps instead of ending, and goes on afterwards.
    RoutineId StartLastingRoutine(Routine routine);
    void StopRoutine(RoutineId routine);
    void StopRoutines(); // all that were started on this component
    // These schedule calls in game time. A repeated call runs as often as it fell due, even several times in a frame.
    RoutineId CallLater(float seconds, std::function<void()> call);
    RoutineId CallRepeatedly(float firstAfter, float period, std::function<void()> call);

protected:
    // For the engine's own parts (bodies, colliders, renderers, animators): live before any game component of the
    // object is created or enabled, and until all of them are disabled.
    virtual void GoLive() {}
    virtual void GoDark() {}

private:
    friend class SceneObject;
    friend class LifeCycle;
    friend class StepList;
    friend class CopyPass;
    friend class GraphBuilder;

    struct Listing { // its place in one of the passes
        bool listed = false;
        uint32_t joined = 0;
    };

    SceneObject* object_ = nullptr;
    mutable const ClassInfo* class_ = nullptr;
    Listing listings_[3];
    bool enabled_ = true; // its own switch
    bool created_ = false, on_ = false, started_ = false, live_ = false, doomed_ = false, awaitsStart_ = false;
};

// The component as a T (class, base class or interface), or nullptr.
template <class T> T* As(Component* component) {
    if constexpr (std::same_as<T, Component>) {
        return component;
    } else {
        constexpr ptrdiff_t kUnknown = PTRDIFF_MIN, kNever = PTRDIFF_MAX;
        static std::vector<ptrdiff_t> offsets; // per class: where in it the T begins
        size_t id = component->Class().id;
        if (id >= offsets.size()) offsets.resize(id + 1, kUnknown);
        if (offsets[id] == kUnknown) {
            T* found = dynamic_cast<T*>(component);
            offsets[id] = found ? reinterpret_cast<char*>(found) - reinterpret_cast<char*>(component) : kNever;
        }
        return offsets[id] == kNever ? nullptr : reinterpret_cast<T*>(reinterpret_cast<char*>(component) + offsets[id]);
    }
}

#include "engine/objects/scene_object.h"

template <class T> Ref<T> Component::GetComponent() const {
    return Object().GetComponent<T>();
}
template <class T> std::vector<Ref<T>> Component::GetComponents() const {
    return Object().GetComponents<T>();
}
template <class T> Ref<T> Component::GetComponentInChildren(bool inactiveToo) const {
    return Object().GetComponentInChildren<T>(inactiveToo);
}
template <class T> std::vector<Ref<T>> Component::GetComponentsInChildren(bool inactiveToo) const {
    return Object().GetComponentsInChildren<T>(inactiveToo);
}
template <class T> Ref<T> Component::GetComponentInParent(bool inactiveToo) const {
    return Object().GetComponentInParent<T>(inactiveToo);
}
