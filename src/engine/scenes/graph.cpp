/*
 * Turns the flat JSON list of a scene or template into live objects, in two passes. The first goes
 * through the entries in order: each becomes an object, is handed to its parent or the scene, and
 * gets its components. The second reads the noted fields, so a reference may point forward in the
 * list as well as back. Faults in single fields and unknown component classes are logged and
 * passed over, while a fault in the structure, such as a missing "objects" or a wrong parent,
 * throws out of Build.
 */
#include "engine/scenes/graph.h"

#include "engine/log.h"
#include "engine/objects/life_cycle.h"

#include <nlohmann/json.hpp>

namespace {
class Links final : public ContentLinks {
public:
    // Build adds one object for each entry, so an index here is the entry's place in the graph.
    std::vector<SceneObject*> objects;

    Thing* Find(const Json& link, std::string_view type) const override {
        // A template that isn't found gives null, while an index beyond the list throws, which
        // ReadValues logs for that field.
        if (link.is_object() && link.contains("template")) {
            std::string name = link["template"];
            Ref<SceneObject> found = Templates::Find(name);
            return found ? Pick(*found, link, type) : nullptr;
        }
        if (!link.is_object() || !link.contains("object")) values::ThrowExpected("a reference", link);
        return Pick(*objects.at(link["object"].get<size_t>()), link, type);
    }

private:
    static Thing* Pick(SceneObject& object, const Json& link, std::string_view type) {
        if (type == "SceneObject") return &object;
        std::vector<Ref<Component>> components = object.GetComponents<Component>();
        if (auto place = link.find("component"); place != link.end()) return components.at(place->get<size_t>()).Get();
        // Null means two things below: for "Component" the first component of whatever class fits,
        // for an unknown type none does and the throw is reached.
        const ClassInfo* wanted = type == "Component" ? nullptr : ClassInfo::Find(type);
        for (const Ref<Component>& component : components)
            if (!wanted ? type == "Component" : component->Class().IsA(*wanted)) return component.Get();
        throw GameError(Join(object.Path(), " has no ", type));
    }
};

// A value that can't be read is logged, and leaves its field as it was constructed.
void ReadValues(const Json& fields, Component& component, const ContentLinks& links) {
    const FieldTable& table = component.Class().Fields();
    for (const auto& [name, value] : fields.items()) {
        // Caught for each field by itself, so that the fields after a bad one are still read.
        try {
            const Field* field = table.Find(name);
            if (!field) throw GameError("there is no such field");
            field->type->read(field->In(&component), value, &links);
        } catch (const std::exception& error) {
            LogError(component.Object().Path(), ": ", component.Class().name, ".", name, ": ", error.what());
        }
    }
}
}

std::vector<SceneObject*> GraphBuilder::Build(const Json& graph, Scene& scene,
                                              const std::function<void(SceneObject&)>& beforeFields) {
    Links links;
    std::vector<SceneObject*> roots;
    std::vector<UnreadFields> unread; // until all objects exist to which fields may refer
    for (const Json& entry : graph.at("objects")) {
        SceneObject& object = AddObject(entry, scene, links.objects);
        links.objects.push_back(&object);
        // The scene may hold other roots already, so the new ones are gathered here.
        if (!object.parent_) roots.push_back(&object);
        AttachComponents(entry, object, unread);
    }
    LifeCycle::NumberObjects(scene);
    // Values in the graph are read after this call and win over what it sets. It must not destroy
    // components, because `unread` points to them.
    if (beforeFields)
        for (SceneObject* root : roots) beforeFields(*root);
    for (const auto& [component, fields] : unread) ReadValues(*fields, *component, links);
    return roots;
}

// Makes the object of an entry, and puts it below its parent, one of those before it, or among the scene's roots.
SceneObject& GraphBuilder::AddObject(const Json& entry, Scene& scene, const std::vector<SceneObject*>& before) {
    std::unique_ptr<SceneObject> owned = MakeObject(entry);
    // Stays valid when `owned` is moved below, since only the pointer changes hands.
    SceneObject& object = *owned;
    object.scene_ = &scene;
    const int parent = entry.value("parent", -1);
    // Entry 3 can name 0, 1 or 2 as its parent; 3 or more throws.
    if (parent >= 0) object.parent_ = before.at(size_t(parent));
    auto& siblings = object.parent_ ? object.parent_->children_ : scene.roots_;
    siblings.push_back(std::move(owned));
    return object;
}

// Makes the object of an entry, as yet without parent, scene and components.
std::unique_ptr<SceneObject> GraphBuilder::MakeObject(const Json& entry) {
    auto object = std::make_unique<SceneObject>(entry.value("name", "Object"));
    object->tag = entry.value("tag", "");
    object->layer = entry.value("layer", 0);
    object->activeSelf_ = entry.value("active", true);
    if (auto at = entry.find("position"); at != entry.end()) values::ReadNumbers(*at, &object->localPosition_.x, 3);
    if (auto scale = entry.find("scale"); scale != entry.end()) values::ReadNumbers(*scale, &object->localScale_.x, 3);
    object->localRotation_ = Rotation(entry.value("rotation", 0.f));
    return object;
}

// Adds the components of an entry to its object. Their fields are only noted in `unread`.
void GraphBuilder::AttachComponents(const Json& entry, SceneObject& object, std::vector<UnreadFields>& unread) {
    const auto components = entry.find("components");
    if (components == entry.end()) return;
    for (const Json& part : *components) {
        const std::string name = part.at("class");
        const ClassInfo* info = ClassInfo::Find(name);
        if (!info || !info->make) {
            LogError(object.Path(), ": there is no component class '", name, "'");
            continue;
        }
        Component& component = object.Attach(info->make());
        component.enabled_ = part.value("enabled", true);
        // Points into the graph itself, which is why `part` must be a reference: a copy would be
        // gone before ReadValues runs.
        if (const auto fields = part.find("fields"); fields != part.end()) unread.push_back({&component, &*fields});
    }
}
