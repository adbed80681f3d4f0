#pragma once
#include "engine/objects/event.h"

class Scene final : public Thing {
public:
    std::string name;
    int buildIndex = -1; // its place in the content's list of scenes
    bool isTemplates = false;
    bool isLeaving = false; // the scene is being unloaded; objects activated in it stay inactive

    explicit Scene(std::string name);
    ~Scene() override;

    std::vector<Ref<SceneObject>> Roots() const; // in file order, later ones appended
    Ref<SceneObject> Root(std::string_view rootName) const;
    // A room sleeps by having its roots switched off, and in no other way.
    void SetRootsActive(bool active);

private:
    friend class SceneObject;
    friend class Scenes;
    friend class LifeCycle;
    friend class GraphBuilder;
    friend struct SceneOrder;
    friend class CopyPass;
    friend class StepList;
    std::vector<std::unique_ptr<SceneObject>> roots_;
    uint32_t serial_ = 0; // later scenes come later in every pass
};

// A scene that is being read in the background.
class SceneLoad {
public:
    std::string name;
    float progress = 0;          // rises to 0.9 while the activation is held back; 1 when the scene is placed
    bool allowActivation = true; // false keeps a finished load waiting
    bool failed = false;
    bool isDone = false; // placed, failed or cancelled
    Ref<Scene> scene;
    std::function<void(Scene&)> placing; // before the first Created: make the scene the current one here
    std::function<void(Scene&)> loaded;  // after the last Enabled; the scene's activator starts right after it
    std::function<void()> whenFailed;
};

class Scenes {
public:
    // Replaces the running scenes at the end of the frame; background loads that are not placed yet are cancelled.
    static void Load(std::string_view name);
    static void Load(int buildIndex);
    // Adds a scene to the running ones: complete, Created steps included, when the call returns. Throws if it can't.
    static Ref<Scene> Add(std::string_view name);
    static std::shared_ptr<SceneLoad> AddInBackground(std::string_view name);
    static void Unload(const Ref<Scene>& scene); // at the end of the frame

    static Scene& Active(); // new objects without a parent go there
    static void SetActive(const Ref<Scene>& scene);
    // A scene that is not there yet becomes the active one as soon as it is placed.
    static void SetActive(std::string_view name);
    static const std::vector<Ref<Scene>>& Loaded(); // the one for kept objects comes last
    static Ref<Scene> Find(std::string_view name);
    static const std::vector<std::string>& BuildList();

    static Event<Scene&>& WhenPlacing();

    // For the engine.
    static Scene& Kept();
    static void PlaceFinishedLoads();
    static void UnloadAndLoadAsAsked();
    static void Clear(); // destroys all scenes and templates; used between tests
};

// Objects that are copied but never run. Read on first use; missing ones are logged once and come back empty.
class Templates {
public:
    static Ref<SceneObject> Find(std::string_view name);
    static bool Has(std::string_view name);
    static std::vector<Ref<SceneObject>> Loaded();
    // Turns a living object into a template: for tests, and for things that are put together at run time.
    static Ref<SceneObject> Keep(const Ref<SceneObject>& object);
};

// Searches over all loaded scenes, or over one. They skip what is inactive unless asked, and return a snapshot.
enum class Inactive { Skip, Include, IncludeWithTemplates };

template <class T> std::vector<Ref<T>> FindAllIn(const Scene& scene, Inactive inactive = Inactive::Skip) {
    std::vector<Ref<T>> found;
    for (const Ref<SceneObject>& root : scene.Roots()) root->CollectBelow(found, inactive != Inactive::Skip);
    return found;
}
template <class T> std::vector<Ref<T>> FindAll(Inactive inactive = Inactive::Skip) {
    std::vector<Ref<T>> found;
    for (const Ref<Scene>& scene : Scenes::Loaded())
        for (const Ref<SceneObject>& root : scene->Roots()) root->CollectBelow(found, inactive != Inactive::Skip);
    if (inactive == Inactive::IncludeWithTemplates)
        for (const Ref<SceneObject>& root : Templates::Loaded()) root->CollectBelow(found, true);
    return found;
}
template <class T> Ref<T> FindFirstIn(const Scene& scene, Inactive inactive = Inactive::Skip) {
    for (const Ref<SceneObject>& root : scene.Roots())
        if (Ref<T> found = root->GetComponentInChildren<T>(inactive != Inactive::Skip)) return found;
    return {};
}
template <class T> Ref<T> FindFirst(Inactive inactive = Inactive::Skip) {
    for (const Ref<Scene>& scene : Scenes::Loaded())
        if (Ref<T> found = FindFirstIn<T>(*scene, inactive)) return found;
    if (inactive == Inactive::IncludeWithTemplates)
        for (const Ref<SceneObject>& root : Templates::Loaded())
            if (Ref<T> found = root->GetComponentInChildren<T>(kInactiveToo)) return found;
    return {};
}
Ref<SceneObject> FindObject(std::string_view name); // active ones only
Ref<SceneObject> FindWithTag(std::string_view tag);
std::vector<Ref<SceneObject>> FindAllWithTag(std::string_view tag);
