#pragma once
#include "engine/scenes/scene.h"

// Searches in addition to the engine's own, which are in SceneObject and scenes/scene.h.
namespace CommonTools {
// Returns the first object of that name below `top`, depth first. `activeOnly` skips inactive objects and their
// children.
Ref<SceneObject> FindInHierarchy(const Ref<SceneObject>& top, std::string_view name, bool containsName = false,
                                 bool activeOnly = false);
// Returns all matches below `top`, without searching inside a match.
std::vector<Ref<SceneObject>> FindAllInHierarchy(const Ref<SceneObject>& top, std::string_view name,
                                                 bool containsName = false);
// Returns the first active object of that name.
Ref<SceneObject> FindObjectInScene(const Scene& scene, std::string_view name);

void DestroyAllChildren(const Ref<SceneObject>& object);

// Searches only the direct children.
template <class T> Ref<T> GetComponentInChildrenOnly(const Ref<SceneObject>& object) {
    for (const Ref<SceneObject>& child : object->Children())
        if (Ref<T> found = child->GetComponent<T>()) return found;
    return {};
}
// Searches all descendants, but not the object itself.
template <class T> Ref<T> GetComponentInHierarchy(const Ref<SceneObject>& object) {
    for (const Ref<SceneObject>& child : object->Children())
        if (Ref<T> found = child->GetComponentInChildren<T>(kInactiveToo)) return found;
    return {};
}
// Searches below the parent first, then below the parent's parent, and so on.
template <class T> Ref<T> GetComponentInParentsOrTheirChildren(const Ref<SceneObject>& object) {
    for (Ref<SceneObject> parent = object->Parent(); parent; parent = parent->Parent()) {
        if (Ref<T> found = parent->GetComponentInChildren<T>()) return found;
        if (Ref<T> found = parent->GetComponent<T>()) return found;
    }
    return {};
}
}
