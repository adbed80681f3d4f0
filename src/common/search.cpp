/*
 * Walks trees of scene objects from parent to child to find objects by name. FindObjectInScene
 * hands the tree below each active root to FindInHierarchy, which stops at the first hit, while
 * FindAllInHierarchy lets Collect fill one list in the same order. No search keeps state between
 * calls, and the two that take a `top` never test that object itself.
 */
#include "common/search.h"

namespace {
bool Matches(const SceneObject& object, std::string_view name, bool containsName) {
    return containsName ? object.name.find(name) != std::string::npos : object.name == name;
}

void Collect(const Ref<SceneObject>& top, std::string_view name, bool containsName,
             std::vector<Ref<SceneObject>>& found) {
    for (const Ref<SceneObject>& child : top->Children())
        if (Matches(*child, name, containsName))
            found.push_back(child);
        else
            Collect(child, name, containsName, found);
}
}

// Returns the first object of that name below `top`, depth first. `activeOnly` skips inactive ones with all below them.
Ref<SceneObject> CommonTools::FindInHierarchy(const Ref<SceneObject>& top, std::string_view name, bool containsName,
                                              bool activeOnly) {
    for (const Ref<SceneObject>& child : top->Children()) {
        if (activeOnly && !child->IsActiveSelf()) continue;
        // A child is tested before its own children, but its whole branch comes before the next
        // sibling. With children A and X, where A holds another X, the X inside A is returned.
        if (Matches(*child, name, containsName)) return child;
        if (Ref<SceneObject> found = FindInHierarchy(child, name, containsName, activeOnly)) return found;
    }
    return {};
}

// Returns all objects of that name below `top`, but none that is below another one.
std::vector<Ref<SceneObject>> CommonTools::FindAllInHierarchy(const Ref<SceneObject>& top, std::string_view name,
                                                              bool containsName) {
    std::vector<Ref<SceneObject>> found;
    Collect(top, name, containsName, found);
    return found;
}

Ref<SceneObject> CommonTools::FindObjectInScene(const Scene& scene, std::string_view name) {
    for (const Ref<SceneObject>& root : scene.Roots()) {
        // FindInHierarchy doesn't test its `top`, so the root's activity and name are checked
        // here.
        if (!root->IsActiveSelf()) continue;
        if (root->name == name) return root;
        if (Ref<SceneObject> found = FindInHierarchy(root, name, /*containsName=*/false, /*activeOnly=*/true))
            return found;
    }
    return {};
}

void CommonTools::DestroyAllChildren(const Ref<SceneObject>& object) {
    for (const Ref<SceneObject>& child : object->Children()) Destroy(child);
}
