#include "engine/objects/life_cycle.h"

#include "engine/log.h"
#include "engine/objects/event.h"
#include "engine/scenes/scene.h"
#include "engine/scratch.h"
#include "engine/time.h"

#include <array>

namespace {
bool Exists(const Thing& thing) {
    return things::Exists(thing.Slot(), thing.Generation());
}
}

// The components that take part in one pass of a frame, in the order in which they are called.
class StepList {
public:
    void Join(Component& component) {
        auto& listing = component.listings_[index_];
        listing.joined = pass_;
        if (listing.listed) return;
        listing.listed = true;
        joining_.push_back(&component);
    }

    // Calls everybody who is on, and drops the others from the list.
    void Run() {
        Sort();
        ++pass_;
        size_t kept = 0;
        for (size_t i = 0; i < entries_.size(); ++i) {
            Component* component = entries_[i];
            auto& listing = component->listings_[index_];
            if (!component->on_) {
                listing.listed = false;
                continue;
            }
            entries_[kept] = component;
            ++kept;
            const bool hasJoinedInThisPass = listing.joined == pass_;
            if (hasJoinedInThisPass) continue; // it is called from the next one on
            try {
                (component->*step_)();
            } catch (...) {
                Guard(component, name_, [] { throw; }); // logs it
            }
        }
        entries_.resize(kept);
    }

    // Drops what the lists still hold of destroyed things, before their memory is given back.
    void Purge() {
        auto gone = [this](Component* component) {
            if (Exists(*component)) return false;
            component->listings_[index_].listed = false;
            return true;
        };
        std::erase_if(entries_, gone);
        std::erase_if(joining_, gone);
    }
    void OrderChanged() { isSorted_ = false; }

    // Goes by the order number of the class, and then by the place in the scene.
    static bool Before(const Component* a, const Component* b) {
        if (a->class_->order != b->class_->order) return a->class_->order < b->class_->order;
        if (a == b) return false;
        if (a->object_ == b->object_) return IsFirst(a, b);
        if (a->object_->scene_ != b->object_->scene_) return a->object_->scene_->serial_ < b->object_->scene_->serial_;
        return a->object_->sceneOrder_ < b->object_->sceneOrder_;
    }

    StepList(int index, ClassInfo::Steps kind_, void (Component::*step)(), const char* name)
        : kind(kind_), index_(index), step_(step), name_(name) {}

    const ClassInfo::Steps kind;

private:
    // For two components of one object.
    static bool IsFirst(const Component* a, const Component* b) {
        for (const auto& component : a->object_->components_) {
            if (component.get() == a) return true;
            if (component.get() == b) return false;
        }
        return false;
    }

    // Puts in their places who has joined since the last pass.
    void Sort() {
        if (!isSorted_) std::sort(entries_.begin(), entries_.end(), Before);
        isSorted_ = true;
        if (joining_.empty()) return;
        std::sort(joining_.begin(), joining_.end(), Before);
        merged_.resize(entries_.size() + joining_.size());
        std::merge(entries_.begin(), entries_.end(), joining_.begin(), joining_.end(), merged_.begin(), Before);
        entries_.swap(merged_);
        joining_.clear();
    }

    int index_;
    void (Component::*step_)();
    const char* name_;
    std::vector<Component*> entries_, joining_, merged_;
    uint32_t pass_ = 1;
    bool isSorted_ = true;
};

namespace {
StepList lists[] = {{0, ClassInfo::kFixedUpdate, &Component::FixedUpdate, "FixedUpdate"},
                    {1, ClassInfo::kUpdate, &Component::Update, "Update"},
                    {2, ClassInfo::kLateUpdate, &Component::LateUpdate, "LateUpdate"}};

uint32_t sceneOrderVersion = 0;

std::vector<Component*> awaitingStart;

int runningDeactivations = 0;            // they nest when a Disabled step switches off something else
std::vector<Ref<SceneObject>> postponed; // switched on meanwhile: they come to life when all of these are through

struct Later {
    uint32_t slot, generation;
    double due;
};
std::vector<Later> later; // to be destroyed after a delay
std::vector<Ref<SceneObject>> doomedObjects;
std::vector<Ref<Component>> doomedComponents;

// What was destroyed. One of its steps may still be running, so its memory stays until `FreeMemory`.
std::vector<std::unique_ptr<SceneObject>> objectGraves;
std::vector<std::unique_ptr<Component>> componentGraves;

template <class T>
void MoveToGraves(const T& dead, std::vector<std::unique_ptr<T>>& living, std::vector<std::unique_ptr<T>>& graves) {
    const auto place = std::ranges::find(living, &dead, &std::unique_ptr<T>::get);
    graves.push_back(std::move(*place));
    living.erase(place);
}
}

// Activates or deactivates an object, as its own switch and those above it say. Nothing comes to life while others are
// being switched off: `ActivatePostponed` asks again when that is over.
void LifeCycle::FollowSwitches(SceneObject& object) {
    const bool isSwitchedOn = object.activeSelf_ && (!object.parent_ || object.parent_->active_);
    if (object.active_ == isSwitchedOn) return;
    const bool isGoing = object.doomed_ || object.scene_->isLeaving;
    if (isSwitchedOn && isGoing) return; // it never comes to life again

    if (object.scene_->isTemplates) { // templates don't run: they only remember their switches
        object.active_ = isSwitchedOn;
        for (const auto& child : object.children_) FollowSwitches(*child);
    } else if (!isSwitchedOn) {
        Deactivate(object);
    } else if (runningDeactivations > 0) {
        postponed.emplace_back(object);
    } else {
        Activate(std::array{&object});
    }
}

// Marks an object and all that is switched on below it as active, and adds their components to the list.
void LifeCycle::MarkActive(SceneObject& object, std::vector<Component*>& components) {
    object.active_ = true;
    for (const auto& component : object.components_) components.push_back(component.get());
    for (const auto& child : object.children_)
        if (child->activeSelf_ && !child->doomed_) MarkActive(*child, components);
}

// Brings objects to life with all that is switched on below them. Bodies, colliders and animators come first, because
// the `Created` and `Enabled` steps of all components may use them.
void LifeCycle::Activate(std::span<SceneObject* const> roots) {
    Scratch<Component*> components;
    for (SceneObject* root : roots) MarkActive(*root, components);
    for (Component* component : components)
        if (component->enabled_) SetLive(*component, true);

    SortForSteps(components);
    for (Component* component : components) {
        // An earlier one may have switched it off or destroyed it.
        const bool isStillActive = Exists(*component) && component->object_->active_;
        if (isStillActive) SwitchOn(*component);
    }
}

// Puts components that stand in scene order into the order in which their steps run. Mostly that is the same already:
// it differs only by the order numbers that some classes have.
void LifeCycle::SortForSteps(std::vector<Component*>& components) {
    const bool areInOrder = std::ranges::is_sorted(components, {}, [](Component* each) { return each->Class().order; });
    if (!areInOrder) std::ranges::sort(components, StepList::Before);
}

// For what the engine does itself, as for bodies and animators: live from before `Created` until after `Disabled`.
void LifeCycle::SetLive(Component& component, bool isLive) {
    if (component.live_ == isLive) return;
    component.live_ = isLive;
    if (isLive)
        Guard(&component, "GoLive", [&] { component.GoLive(); });
    else
        Guard(&component, "GoDark", [&] { component.GoDark(); });
}

// From the next passes on the component gets the updates that its class has.
void LifeCycle::JoinPasses(Component& component) {
    for (StepList& list : lists)
        if (component.Class().steps & list.kind) list.Join(component);
}

// Runs the first steps of a component whose object is active, and which is live. Each of them may switch it off or
// destroy it, so all is asked again before the next one.
void LifeCycle::SwitchOn(Component& component) {
    if (component.doomed_) return;
    if (!component.created_) {
        component.created_ = true;
        Guard(&component, "Created", [&] { component.Created(); });
    }
    const bool isWanted = Exists(component) && component.object_->active_ && component.enabled_;
    if (isWanted && !component.on_) Enable(component);
}

void LifeCycle::Enable(Component& component) {
    component.on_ = true;
    Guard(&component, "Enabled", [&] { component.Enabled(); });
    const bool wasSwitchedOff = !component.on_; // by its own step
    if (wasSwitchedOff) return;
    if (component.started_)
        JoinPasses(component);
    else
        AwaitStart(component);
}

void LifeCycle::AwaitStart(Component& component) {
    if (component.awaitsStart_) return;
    component.awaitsStart_ = true;
    awaitingStart.push_back(&component);
}

void LifeCycle::SwitchOff(Component& component) {
    if (!component.on_) return;
    component.on_ = false;
    Guard(&component, "Disabled", [&] { component.Disabled(); });
}

// Marks an object and all active ones below it as inactive, and adds their components to the list. With `inactiveToo`
// those of inactive ones are added as well.
void LifeCycle::MarkInactive(SceneObject& object, bool inactiveToo, std::vector<Component*>& components) {
    object.active_ = false;
    for (const auto& component : object.components_) components.push_back(component.get());
    for (const auto& child : object.children_)
        if (inactiveToo || child->active_) MarkInactive(*child, inactiveToo, components);
}

// Switches off an object and all below it. With `inactiveToo` that includes what is marked as inactive already, but may
// still await its `Disabled`.
void LifeCycle::Deactivate(SceneObject& object, bool inactiveToo) {
    Scratch<Component*> components;
    MarkInactive(object, inactiveToo, components);

    ++runningDeactivations; // what is switched on meanwhile is postponed
    SwitchAllOff(components);
    --runningDeactivations;
    if (runningDeactivations == 0) ActivatePostponed();
}

// Bodies and animators go last, because the `Disabled` steps of all components may use them.
void LifeCycle::SwitchAllOff(std::span<Component* const> components) {
    for (Component* component : components) SwitchOff(*component); // one destroyed by this stays until `FreeMemory`
    Routines::StopOrphans();
    for (Component* component : components) SetLive(*component, false);
}

void LifeCycle::ActivatePostponed() {
    std::vector<Ref<SceneObject>> objects;
    objects.swap(postponed); // what they switch on and off may postpone others
    for (const Ref<SceneObject>& object : objects)
        if (object) FollowSwitches(*object);
}

// For a component that was added to an object. When that is active, the first steps run at once.
void LifeCycle::Attached(Component& component) {
    if (!component.object_->active_ || component.object_->scene_->isTemplates) return;
    SetLive(component, true);
    SwitchOn(component);
}

// The component itself was switched on or off, and not its object.
void LifeCycle::EnabledChanged(Component& component) {
    if (!component.object_->active_ || component.object_->scene_->isTemplates) return;
    if (component.enabled_) {
        SetLive(component, true);
        // One that isn't created yet is waiting for its turn in `Activate`, which also enables it.
        if (component.created_) SwitchOn(component);
    } else {
        SwitchOff(component);
        const bool isStillDisabled = !component.enabled_; // its last step may have enabled it again
        if (isStillDisabled) SetLive(component, false);
    }
}

void LifeCycle::Doom(SceneObject& object) {
    if (object.doomed_) return;
    object.doomed_ = true;
    doomedObjects.emplace_back(object);
}

void LifeCycle::Doom(Component& component) {
    if (component.doomed_) return;
    component.doomed_ = true;
    doomedComponents.emplace_back(component);
}

void LifeCycle::DoomLater(Thing& thing, float delay) {
    later.push_back({thing.Slot(), thing.Generation(), Time::GameNow() + delay});
}

// Runs the last step of a component, `Destroyed`, if its first one has run.
void LifeCycle::RunDestroyed(Component& component) {
    if (!Exists(component) || !component.created_) return;
    component.created_ = false;
    Guard(&component, "Destroyed", [&] { component.Destroyed(); });
}

// Fills an empty list with an object and all below it.
void LifeCycle::CollectTree(SceneObject& object, std::vector<SceneObject*>& objects) {
    objects.push_back(&object);
    for (size_t i = 0; i < objects.size(); ++i)
        for (const auto& child : objects[i]->children_) objects.push_back(child.get());
}

// Destroys an object and all below it.
void LifeCycle::TakeApart(SceneObject& object) {
    if (!Exists(object)) return;
    object.doomed_ = true;
    const bool hasRun = !object.scene_->isTemplates;
    if (hasRun) Deactivate(object, kInactiveToo); // whoever is just being switched off may still await his `Disabled`
    RunDestroyedBelow(object);
    const bool hasDestroyedItself = !Exists(object); // in one of these steps
    if (hasDestroyedItself) return;
    Bury(object);
    Routines::StopOrphans(); // those that its components have started on others
}

// Runs the last steps of an object and all below it. Such a step may save another object by giving it a new parent.
void LifeCycle::RunDestroyedBelow(SceneObject& top) {
    if (!Exists(top)) return;
    Scratch<SceneObject*> objects;
    CollectTree(top, objects);
    for (SceneObject* object : objects) {
        const bool isStillInTree = Exists(*object) && object->IsOnOrBelow(top);
        if (!isStillInTree) continue;
        object->doomed_ = true;
        RunDestroyed(*object);
    }
    if (Exists(top)) TakeApartSavedTooLate(objects, top);
}

// Who got a new parent only after his own last step is destroyed all the same.
void LifeCycle::TakeApartSavedTooLate(std::span<SceneObject* const> objects, const SceneObject& formerTop) {
    for (SceneObject* object : objects) {
        const bool isSavedTooLate = Exists(*object) && object->doomed_ && !object->IsOnOrBelow(formerTop);
        if (isSavedTooLate) TakeApart(*object);
    }
}

void LifeCycle::RunDestroyed(SceneObject& object) {
    Scratch<Component*> components;
    for (const auto& component : object.components_) components.push_back(component.get());
    for (Component* component : components) RunDestroyed(*component);
}

// Takes an object out of its scene and empties all references to it and to what is below.
void LifeCycle::Bury(SceneObject& object) {
    Scratch<SceneObject*> objects;
    CollectTree(object, objects);
    for (SceneObject* each : objects) {
        for (const auto& component : each->components_) component->Expire();
        each->Expire();
    }
    auto& siblings = object.parent_ ? object.parent_->children_ : object.scene_->roots_;
    MoveToGraves(object, siblings, objectGraves);
}

void LifeCycle::Bury(Component& component) {
    component.Expire();
    MoveToGraves(component, component.object_->components_, componentGraves);
}

// Destroys a component, and leaves its object.
void LifeCycle::TakeApart(Component& component) {
    if (!Exists(component) || !component.HasObject()) return;
    component.doomed_ = true;
    SwitchOff(component);
    Routines::StopAllOf(component);
    SetLive(component, false); // only now, because `Disabled` may still use what the engine does for it
    RunDestroyed(component);
    const bool hasDestroyedItself = !Exists(component); // in one of these steps
    if (hasDestroyedItself) return;
    Bury(component);
    Routines::StopOrphans(); // those that this component has started on others
}

void LifeCycle::TakeAllApart(Scene& scene) {
    // The last steps of objects may put new ones beside them: those never run, and go as well.
    scene.isLeaving = true;
    while (!scene.roots_.empty()) TakeApart(*scene.roots_.front());
    scene.isLeaving = false;
}

// Runs the `Start` steps of all that was switched on for the first time. From then on it takes part in the passes.
void LifeCycle::RunStarts() {
    while (!awaitingStart.empty()) { // a start may switch on others
        Scratch<Component*> batch;
        batch.swap(awaitingStart);
        std::ranges::sort(batch, StepList::Before);
        for (Component* component : batch) Start(*component);
    }
}

void LifeCycle::Start(Component& component) {
    component.awaitsStart_ = false;
    // When it was switched off again, it awaits its start anew once it is on.
    const bool isWanted = component.on_ && !component.started_ && Exists(component);
    if (!isWanted) return;
    component.started_ = true;
    Guard(&component, "Start", [&] { component.Start(); });
    // `Start` is often extended by a derived class. `Started` is for what must come after all of it.
    if (Exists(component)) Guard(&component, "Started", [&] { component.Started(); });
    if (component.on_) JoinPasses(component);
}

// Calls this step, such as `Update`, on all components that have it.
void LifeCycle::RunPass(ClassInfo::Steps step) {
    for (StepList& list : lists)
        if (list.kind == step) list.Run();
}

// For what was to be destroyed after a delay.
void LifeCycle::DoomWhatIsDue() {
    const double now = Time::GameNow();
    const auto exists = [](const Later& entry) { return things::Exists(entry.slot, entry.generation); };
    for (const Later& entry : later) {
        const bool isDue = entry.due <= now;
        if (!isDue || !exists(entry)) continue;
        Thing* thing = things::all[entry.slot];
        if (auto* object = dynamic_cast<SceneObject*>(thing))
            Doom(*object);
        else
            Doom(static_cast<Component&>(*thing));
    }
    std::erase_if(later, [&](const Later& entry) { return entry.due <= now || !exists(entry); });
}

// Takes apart all that is doomed, components first. That may doom others: both lists grow meanwhile.
void LifeCycle::RunDestructions() {
    DoomWhatIsDue();
    size_t componentsDone = 0, objectsDone = 0;
    while (componentsDone < doomedComponents.size() || objectsDone < doomedObjects.size()) {
        if (componentsDone < doomedComponents.size()) {
            const Ref<Component> component = doomedComponents[componentsDone];
            ++componentsDone;
            if (component) TakeApart(*component);
        } else {
            const Ref<SceneObject> object = doomedObjects[objectsDone];
            ++objectsDone;
            if (object) TakeApart(*object);
        }
    }
    doomedComponents.clear();
    doomedObjects.clear();
}

// Comes at the end of a frame, when no step of what was destroyed is running any more.
void LifeCycle::FreeMemory() {
    if (objectGraves.empty() && componentGraves.empty()) return;
    for (StepList& list : lists) list.Purge();
    std::erase_if(awaitingStart, [](Component* component) { return !Exists(*component); });
    objectGraves.clear();
    componentGraves.clear();
}

void LifeCycle::SceneOrderChanged() {
    for (StepList& list : lists) list.OrderChanged();
    ++sceneOrderVersion;
}
uint32_t LifeCycle::SceneOrderVersion() {
    return sceneOrderVersion;
}
bool LifeCycle::Before(const Component& a, const Component& b) {
    return StepList::Before(&a, &b);
}

void LifeCycle::Clear() {
    RunDestructions();
    later.clear();
    FreeMemory();
}
