#pragma once
#include "engine/scenes/scene.h"

// Searches that the engine doesn't have. Its own are by class in children and parents (SceneObject), and over scenes
// (FindAllIn, FindFirstIn, Scene::Root).
namespace CommonTools {
// The first one below `top`, depth first. With `activeOnly`, what is switched off hides all that is below it.
Ref<SceneObject> FindInHierarchy(const Ref<SceneObject>& top, std::string_view name, bool containsName = false,
                                 bool activeOnly = false);
// All of them, but none below another.
std::vector<Ref<SceneObject>> FindAllInHierarchy(const Ref<SceneObject>& top, std::string_view name,
                                                 bool containsName = false);
// Among what is switched on.
Ref<SceneObject> FindObjectInScene(const Scene& scene, std::string_view name);

void DestroyAllChildren(const Ref<SceneObject>& object);

// On a child, not on the object itself or further down.
template <class T> Ref<T> GetComponentInChildrenOnly(const Ref<SceneObject>& object) {
    for (const Ref<SceneObject>& child : object->Children())
        if (Ref<T> found = child->GetComponent<T>()) return found;
    return {};
}
// Anywhere below the object, not on itself.
template <class T> Ref<T> GetComponentInHierarchy(const Ref<SceneObject>& object) {
    for (const Ref<SceneObject>& child : object->Children())
        if (Ref<T> found = child->GetComponentInChildren<T>(true)) return found;
    return {};
}
// The nearest in the family: below the parent first, then below the parent's parent, and so on.
template <class T> Ref<T> GetComponentInParentsOrTheirChildren(const Ref<SceneObject>& object) {
    for (Ref<SceneObject> parent = object->Parent(); parent; parent = parent->Parent()) {
        if (Ref<T> found = parent->GetComponentInChildren<T>()) return found;
        if (Ref<T> found = parent->GetComponent<T>()) return found;
    }
    return {};
}
}
