#pragma once
#include "engine/scenes/scene.h"

// Scenes and templates as the content builder writes them: a flat list in the order of a walk through the tree.
//
//   {"objects": [
//     {"name": "Gate", "parent": -1, "tag": "", "layer": 0, "active": true,
//      "position": [x, y, z], "rotation": degrees, "scale": [x, y, z],
//      "components": [{"class": "Lamplighter", "enabled": true, "fields": {"aimTime": 0.6, "lamp": {"object": 4}}}]},
//     ...]}
//
// Whatever has its default may be left out. References: {"object": 4} is the object at index 4 or, in a field that
// wants a component, the first fitting one on it ("component": 2 names it by its place); {"template": "Bullet"}
// is a template or a component on its root.
class GraphBuilder {
public:
    // Builds the objects with all fields filled in, without running any step. Faults in single fields are logged with
    // the object's path and leave the field as it was constructed.
    // `beforeFields` gets each root as soon as all objects exist.
    static std::vector<SceneObject*> Build(const Json& graph, Scene& scene,
                                           const std::function<void(SceneObject&)>& beforeFields = nullptr);

private:
    struct UnreadFields {
        Component* component;
        const Json* fields;
    };
    static SceneObject& AddObject(const Json& entry, Scene& scene, const std::vector<SceneObject*>& before);
    static std::unique_ptr<SceneObject> MakeObject(const Json& entry);
    static void AttachComponents(const Json& entry, SceneObject& object, std::vector<UnreadFields>& unread);
};
