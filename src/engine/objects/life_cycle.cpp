#include "engine/objects/life_cycle.h"

#include "engine/log.h"
#include "engine/objects/event.h"
#include "engine/scenes/scene.h"
#include "engine/scratch.h"
#include "engine/time.h"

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
            entries_[kept++] = component;
            if (listing.joined == pass_) continue; // switched on in this very pass: from the next one on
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

    static bool Before(const Component* a, const Component* b) {
        if (a->class_->order != b->class_->order) return a->class_->order < b->class_->order;
        if (a->object_ == b->object_) {
            for (const auto& component : a->object_->components_)
                if (component.get() == a || component.get() == b) return component.get() == a && a != b;
            return false;
        }
        if (a->object_->scene_ != b->object_->scene_) return a->object_->scene_->serial_ < b->object_->scene_->serial_;
        return a->object_->sceneOrder_ < b->object_->sceneOrder_;
    }

    StepList(int index, void (Component::*step)(), const char* name) : index_(index), step_(step), name_(name) {}

private:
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
StepList lists[] = {{0, &Component::FixedUpdate, "FixedUpdate"},
                    {1, &Component::Update, "Update"},
                    {2, &Component::LateUpdate, "LateUpdate"}};

uint32_t sceneOrderVersion = 0;

std::vector<Component*> awaitingStart;

int disabling = 0; // depth of passes that switch off: what they switch on waits until they are through
std::vector<Ref<SceneObject>> postponed;

struct Later {
    uint32_t slot, generation;
    double due;
};
std::vector<Later> later;
std::vector<Ref<SceneObject>> doomedObjects;
std::vector<Ref<Component>> doomedComponents;

// Destroyed objects, of which a step may still be running.
std::vector<std::unique_ptr<SceneObject>> objectGraves;
std::vector<std::unique_ptr<Component>> componentGraves;
}

void LifeCycle::Refresh(SceneObject& object) {
    bool should = object.activeSelf_ && (!object.parent_ || object.parent_->active_);
    if (should == object.active_ || (should && (object.doomed_ || object.scene_->isLeaving))) return;
    if (object.scene_->isTemplates) { // templates only remember their switches
        object.active_ = should;
        for (const auto& child : object.children_) Refresh(*child);
    } else if (!should) {
        Deactivate(object);
    } else if (disabling > 0) {
        postponed.emplace_back(object);
    } else {
        SceneObject* root = &object;
        Activate({&root, 1});
    }
}

void LifeCycle::MarkActive(SceneObject& object, std::vector<Component*>& components) {
    object.active_ = true;
    for (const auto& component : object.components_) components.push_back(component.get());
    for (const auto& child : object.children_)
        if (child->activeSelf_ && !child->doomed_) MarkActive(*child, components);
}

void LifeCycle::Activate(std::span<SceneObject* const> roots) {
    Scratch<Component*> components;
    for (SceneObject* root : roots) MarkActive(*root, components);

    for (size_t i = 0; i < components.size(); ++i)
        if (components[i]->enabled_) SetLive(*components[i], true);
    auto hasLowerNumber = [](Component* a, Component* b) { return a->Class().order < b->Class().order; };
    if (!std::is_sorted(components.begin(), components.end(), hasLowerNumber))
        std::sort(components.begin(), components.end(), StepList::Before);
    // An earlier component may have switched off or destroyed a later one.
    for (size_t i = 0; i < components.size(); ++i)
        if (Exists(*components[i]) && components[i]->object_->active_) SwitchOn(*components[i]);
}

void LifeCycle::SetLive(Component& component, bool isLive) {
    if (component.live_ == isLive) return;
    component.live_ = isLive;
    if (isLive)
        Guard(&component, "GoLive", [&] { component.GoLive(); });
    else
        Guard(&component, "GoDark", [&] { component.GoDark(); });
}

void LifeCycle::JoinPasses(Component& component) {
    for (int step = 0; step < 3; ++step)
        if (component.Class().steps & (1 << step)) lists[step].Join(component);
}

void LifeCycle::SwitchOn(Component& component) {
    if (component.doomed_) return;
    if (!component.created_) {
        component.created_ = true;
        component.Class();
        Guard(&component, "Created", [&] { component.Created(); });
    }
    if (!Exists(component) || !component.object_->active_ || !component.enabled_ || component.on_) return;
    component.on_ = true;
    Guard(&component, "Enabled", [&] { component.Enabled(); });
    if (!component.on_) return;
    if (component.started_) {
        JoinPasses(component);
    } else if (!component.awaitsStart_) {
        component.awaitsStart_ = true;
        awaitingStart.push_back(&component);
    }
}

void LifeCycle::SwitchOff(Component& component) {
    if (!component.on_) return;
    component.on_ = false;
    Guard(&component, "Disabled", [&] { component.Disabled(); });
}

void LifeCycle::MarkInactive(SceneObject& object, bool all, std::vector<Component*>& components) {
    object.active_ = false;
    for (const auto& component : object.components_) components.push_back(component.get());
    for (const auto& child : object.children_)
        if (all || child->active_) MarkInactive(*child, all, components);
}

void LifeCycle::Deactivate(SceneObject& object, bool all) {
    Scratch<Component*> components;
    MarkInactive(object, all, components);

    ++disabling;
    for (size_t i = 0; i < components.size(); ++i) SwitchOff(*components[i]);
    Routines::StopOrphans();
    for (size_t i = 0; i < components.size(); ++i) SetLive(*components[i], false);
    if (--disabling > 0 || postponed.empty()) return;
    std::vector<Ref<SceneObject>> waiting;
    waiting.swap(postponed);
    for (const Ref<SceneObject>& each : waiting)
        if (each) Refresh(*each);
}

void LifeCycle::Attached(Component& component) {
    if (!component.object_->active_ || component.object_->scene_->isTemplates) return;
    SetLive(component, true);
    SwitchOn(component);
}

void LifeCycle::EnabledChanged(Component& component) {
    if (!component.object_->active_ || component.object_->scene_->isTemplates) return;
    if (component.enabled_) {
        SetLive(component, true);
        if (component.created_) SwitchOn(component);
    } else {
        SwitchOff(component);
        if (!component.enabled_) SetLive(component, false);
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

void LifeCycle::Finish(Component& component) {
    if (!Exists(component) || !std::exchange(component.created_, false)) return;
    Guard(&component, "Destroyed", [&] { component.Destroyed(); });
}

void LifeCycle::TakeApart(SceneObject& object) {
    if (!Exists(object)) return;
    object.doomed_ = true;
    // Everything below goes dark here, because a pass that is just switching it off may not have come to everybody yet.
    if (!object.scene_->isTemplates) Deactivate(object, true);
    if (!Exists(object)) return; // a Disabled step of it did the same

    std::vector<SceneObject*> objects{&object};
    for (size_t i = 0; i < objects.size(); ++i)
        for (const auto& child : objects[i]->children_) objects.push_back(child.get());
    auto isPart = [&](const SceneObject& each) { return &each == &object || each.IsBelow(object); };
    for (SceneObject* each : objects) {
        if (!Exists(*each) || !isPart(*each)) continue; // an earlier one saved it
        each->doomed_ = true;
        Scratch<Component*> components;
        for (const auto& component : each->components_) components.push_back(component.get());
        for (size_t i = 0; i < components.size(); ++i) Finish(*components[i]);
    }
    if (!Exists(object)) return;
    for (SceneObject* each : objects) // nobody is saved after his end
        if (Exists(*each) && each->doomed_ && !isPart(*each)) TakeApart(*each);

    auto& siblings = object.parent_ ? object.parent_->children_ : object.scene_->roots_;
    auto place =
        std::find_if(siblings.begin(), siblings.end(), [&](const auto& each) { return each.get() == &object; });
    std::unique_ptr<SceneObject> self = std::move(*place);
    siblings.erase(place);
    objects = {&object};
    for (size_t i = 0; i < objects.size(); ++i) {
        for (const auto& component : objects[i]->components_) component->Expire();
        objects[i]->Expire();
        for (const auto& child : objects[i]->children_) objects.push_back(child.get());
    }
    objectGraves.push_back(std::move(self));
    Routines::StopOrphans();
}

void LifeCycle::TakeApart(Component& component) {
    if (!Exists(component) || !component.object_) return;
    component.doomed_ = true;
    SwitchOff(component);
    Routines::StopAllOf(component);
    SetLive(component, false);
    Finish(component);
    if (!Exists(component)) return;
    component.Expire();
    auto& all = component.object_->components_;
    auto place = std::find_if(all.begin(), all.end(), [&](const auto& each) { return each.get() == &component; });
    componentGraves.push_back(std::move(*place));
    all.erase(place);
    Routines::StopOrphans();
}

void LifeCycle::TakeAllApart(Scene& scene) {
    // The last steps of objects may put new ones beside them: those never run, and go as well.
    scene.isLeaving = true;
    while (!scene.roots_.empty()) TakeApart(*scene.roots_.front());
    scene.isLeaving = false;
}

void LifeCycle::RunStarts() {
    while (!awaitingStart.empty()) {
        Scratch<Component*> batch;
        batch.swap(awaitingStart);
        std::sort(batch.begin(), batch.end(), StepList::Before);
        for (size_t i = 0; i < batch.size(); ++i) {
            Component& component = *batch[i];
            component.awaitsStart_ = false;
            // Skips a component that an earlier one has switched off again or started already: a later activation asks
            // anew.
            if (!component.on_ || component.started_ || !Exists(component)) continue;
            component.started_ = true;
            Guard(&component, "Start", [&] { component.Start(); });
            if (Exists(component)) Guard(&component, "Started", [&] { component.Started(); });
            if (component.on_) JoinPasses(component);
        }
    }
}

void LifeCycle::RunPass(ClassInfo::Steps step) {
    lists[step == ClassInfo::kFixedUpdate ? 0 : step == ClassInfo::kUpdate ? 1 : 2].Run();
}

void LifeCycle::RunDestructions() {
    std::erase_if(later, [](const Later& entry) {
        if (!things::Exists(entry.slot, entry.generation)) return true;
        if (entry.due > Time::GameNow()) return false;
        Thing* thing = things::all[entry.slot];
        if (auto* object = dynamic_cast<SceneObject*>(thing))
            Doom(*object);
        else
            Doom(static_cast<Component&>(*thing));
        return true;
    });
    // Destroying one thing may ask for the destruction of others.
    for (size_t components = 0, objects = 0; true;) {
        if (components < doomedComponents.size()) {
            if (Ref<Component> component = doomedComponents[components++]) TakeApart(*component);
        } else if (objects < doomedObjects.size()) {
            if (Ref<SceneObject> object = doomedObjects[objects++]) TakeApart(*object);
        } else {
            break;
        }
    }
    doomedComponents.clear();
    doomedObjects.clear();
}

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
