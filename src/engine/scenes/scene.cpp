#include "engine/scenes/scene.h"

#include "engine/data/bundle.h"
#include "engine/log.h"
#include "engine/objects/life_cycle.h"
#include "engine/scenes/graph.h"
#include "engine/workers.h"

#include <nlohmann/json.hpp>
#include <unordered_map>

namespace {
constexpr float kProgressWhenRead = 0.9f; // of a load whose scene isn't placed yet

struct Background {
    std::shared_ptr<SceneLoad> load;
    std::shared_ptr<std::optional<Json>> graph = std::make_shared<std::optional<Json>>();
    bool isRead = false;
};

struct State {
    // Kept objects live in a scene of their own, templates in another. Both are always there.
    std::unique_ptr<Scene> kept, templates;
    std::vector<std::unique_ptr<Scene>> scenes;
    std::vector<Ref<Scene>> loaded; // what searches walk: the scenes, then the kept objects
    Ref<Scene> active;
    std::string activeWish;
    std::optional<std::string> next; // replaces everything at the end of the frame
    std::vector<Ref<Scene>> leaving;
    std::vector<std::shared_ptr<Background>> background;
    std::unordered_map<std::string, Ref<SceneObject>> templatesByName;
    Event<Scene&> placing;
    std::vector<std::string> buildList;

    State() {
        kept = std::make_unique<Scene>("Kept");
        templates = std::make_unique<Scene>("Templates");
        templates->isTemplates = true;
        ListLoaded();
    }
    void ListLoaded() {
        loaded.clear();
        for (const auto& scene : scenes) loaded.emplace_back(*scene);
        loaded.emplace_back(*kept);
    }
};

State& TheState() {
    static State state;
    return state;
}

Scene& NewScene(std::string name) {
    State& state = TheState();
    state.scenes.push_back(std::make_unique<Scene>(std::move(name)));
    state.ListLoaded();
    return *state.scenes.back();
}

// Ends a scene at once, with everything in it.
void Remove(Scene& scene) {
    State& state = TheState();
    LifeCycle::TakeAllApart(scene);
    LifeCycle::FreeMemory();
    std::erase_if(state.scenes, [&](const auto& each) { return each.get() == &scene; });
    state.ListLoaded();
}

// Whoever waits for one of these loads sees that it has failed.
void CancelLoads() {
    State& state = TheState();
    for (const auto& background : state.background) {
        background->load->isDone = true;
        background->load->failed = true;
    }
    state.background.clear();
}

int BuildIndexOf(std::string_view name) {
    const std::vector<std::string>& list = Scenes::BuildList();
    const auto place = std::ranges::find(list, name);
    return place == list.end() ? -1 : int(place - list.begin());
}

// New objects go into the active scene. The first scene becomes that, and one for which SetActive has waited.
void MakeActiveIfWanted(Scene& scene) {
    State& state = TheState();
    const bool isFirst = !state.active, isAwaited = state.activeWish == scene.name;
    if (!isFirst && !isAwaited) return;
    state.active = scene;
    state.activeWish.clear();
}

// Fills a new scene with the objects of its file, and returns those without a parent.
std::vector<SceneObject*> BuildObjects(const Json& graph, Scene& scene) {
    try {
        return GraphBuilder::Build(graph, scene);
    } catch (...) {
        Scenes::Unload(scene); // what there is of it
        throw;
    }
}

// Adds a scene that has been read to the running ones, complete with its Created and Enabled steps.
Scene& PlaceAndActivate(SceneLoad& load, const Json& graph) {
    Scene& scene = NewScene(load.name);
    scene.buildIndex = BuildIndexOf(load.name);
    std::vector<SceneObject*> roots = BuildObjects(graph, scene);
    MakeActiveIfWanted(scene);

    // Whoever listens may still change the scene before anything in it runs.
    load.scene = scene;
    TheState().placing.Call(scene);
    if (load.placing) Guard(nullptr, "placing a scene", [&] { load.placing(scene); });

    // Some objects are switched off in the content, others by these listeners.
    std::erase_if(roots, [](SceneObject* root) { return !root->IsActiveSelf() || root->IsDoomed(); });
    LifeCycle::Activate(roots);
    if (load.loaded) Guard(nullptr, "a loaded scene", [&] { load.loaded(scene); });
    return scene; // which stays until the end of a frame, also when a listener has unloaded it
}

Scene& PlaceAndActivate(std::string_view name, const Json& graph) {
    SceneLoad load; // nobody waits for it
    load.name = name;
    return PlaceAndActivate(load, graph);
}

// Tells whoever waits for a scene that it doesn't come.
void ReportFailure(SceneLoad& load) {
    load.progress = kProgressWhenRead;
    load.failed = true;
    LogError("The scene '", load.name, "' could not be loaded.");
    if (load.whenFailed) Guard(nullptr, "a failed load", load.whenFailed);
}

// Places the scene that a load has read, if there is one.
void FinishLoad(SceneLoad& load, const std::optional<Json>& graph) {
    load.isDone = true; // which those who listen find while the scene is placed
    load.progress = 1;
    if (graph) Guard(nullptr, "a scene", [&] { PlaceAndActivate(load, *graph); });
    const bool isPlaced = bool(load.scene);
    if (!isPlaced) ReportFailure(load);
}

// Reads a template, and keeps it for the next time.
Ref<SceneObject> LoadTemplate(std::string_view name) {
    const std::optional<Json> graph = Bundles::ReadJson("template", name);
    if (!graph) {
        if (FirstTime(Join("template ", name))) LogError("There is no template '", name, "'.");
        return {};
    }
    // Templates may refer to each other. So each is listed before its fields are read.
    State& state = TheState();
    const auto list = [&](SceneObject& root) { state.templatesByName[std::string(name)] = root; };
    const std::vector<SceneObject*> roots = GraphBuilder::Build(*graph, *state.templates, list);
    SceneObject& made = *roots.at(0);
    LifeCycle::FollowSwitches(made);
    return made;
}

void RemoveUnloadedScenes() {
    std::vector<Ref<Scene>> leaving;
    leaving.swap(TheState().leaving); // objects may unload further scenes as they end: those go a frame later
    for (const Ref<Scene>& scene : leaving)
        if (scene) Remove(*scene);
}

// Puts a scene in the place of all others. If it can't be read, these go on.
void ReplaceAllBy(const std::string& name) {
    const std::optional<Json> graph = Bundles::ReadJson("scene", name);
    if (!graph) return LogError("The scene '", name, "' could not be loaded; the present one goes on.");
    CancelLoads();
    while (!TheState().scenes.empty()) Remove(*TheState().scenes.back());
    Guard(nullptr, "a scene", [&] { PlaceAndActivate(name, *graph); });
}
}

Scene::Scene(std::string name_) : name(std::move(name_)) {
    static uint32_t lastSerial = 0;
    serial_ = ++lastSerial;
}
Scene::~Scene() = default;

std::vector<Ref<SceneObject>> Scene::Roots() const {
    std::vector<Ref<SceneObject>> found;
    for (const auto& root : roots_)
        if (!root->doomed_) found.emplace_back(*root);
    return found;
}

Ref<SceneObject> Scene::Root(std::string_view rootName) const {
    for (const auto& root : roots_)
        if (!root->doomed_ && root->name == rootName) return *root;
    return {};
}

void Scene::SetRootsActive(bool active) {
    for (const Ref<SceneObject>& root : Roots())
        if (root) root->SetActive(active);
}

// The scene is loaded at the end of the frame, by UnloadAndLoadAsAsked.
void Scenes::Load(std::string_view name) {
    if (!Bundles::Has("scene", name)) throw GameError(Join("there is no scene '", name, "'"));
    TheState().next = name;
}

void Scenes::Load(int buildIndex) {
    Load(BuildList().at(static_cast<size_t>(buildIndex)));
}

Ref<Scene> Scenes::Add(std::string_view name) {
    std::optional<Json> graph = Bundles::ReadJson("scene", name);
    if (!graph) throw GameError(Join("there is no scene '", name, "'"));
    return PlaceAndActivate(name, *graph);
}

// Lets another thread read the scene's file into `graph`. `isRead` is set back on this one, at the start of a frame,
// and then PlaceFinishedLoads goes on with it.
std::shared_ptr<SceneLoad> Scenes::AddInBackground(std::string_view name) {
    auto background = std::make_shared<Background>();
    background->load = std::make_shared<SceneLoad>();
    background->load->name = name;
    TheState().background.push_back(background);

    const auto read = [graph = background->graph, file = std::string(name)] {
        *graph = Bundles::ReadJson("scene", file);
    };
    Workers::Run(read, [background] { background->isRead = true; });
    return background->load;
}

void Scenes::Unload(const Ref<Scene>& scene) {
    if (scene) TheState().leaving.push_back(scene);
}

// Called in each frame. Places one scene at most, because that takes long.
void Scenes::PlaceFinishedLoads() {
    const std::vector<std::shared_ptr<Background>> loads = TheState().background; // a placed scene may begin others
    for (const std::shared_ptr<Background>& background : loads) {
        SceneLoad& load = *background->load;
        if (load.isDone) continue;
        if (!background->isRead) {
            load.progress = std::min(0.85f, load.progress + 0.02f); // a guess: reading doesn't say how far it is
            continue;
        }
        load.progress = kProgressWhenRead;
        if (!load.allowActivation) continue;
        FinishLoad(load, *background->graph);
        break;
    }
    std::erase_if(TheState().background, [](const auto& background) { return background->load->isDone; });
}

// Called at the end of each frame, when nothing runs that a leaving scene could miss.
void Scenes::UnloadAndLoadAsAsked() {
    RemoveUnloadedScenes();
    const std::optional<std::string> next = TheState().next;
    TheState().next.reset();
    if (next) ReplaceAllBy(*next);
}

// There is always one: without any scene an empty one is made.
Scene& Scenes::Active() {
    State& state = TheState();
    if (state.active) return *state.active;
    Scene& scene = state.scenes.empty() ? NewScene("Empty") : *state.scenes.front();
    state.active = scene;
    return scene;
}

void Scenes::SetActive(const Ref<Scene>& scene) {
    TheState().active = scene;
}

// A scene that isn't there yet becomes the active one when it is placed.
void Scenes::SetActive(std::string_view name) {
    if (Ref<Scene> scene = Find(name))
        TheState().active = scene;
    else
        TheState().activeWish = name;
}

const std::vector<Ref<Scene>>& Scenes::Loaded() {
    return TheState().loaded;
}

Ref<Scene> Scenes::Find(std::string_view name) {
    for (const auto& scene : TheState().scenes)
        if (scene->name == name) return *scene;
    return {};
}

// Returns the names of all scenes, in the content's order. They are read when they are first needed.
const std::vector<std::string>& Scenes::BuildList() {
    std::vector<std::string>& list = TheState().buildList;
    if (!list.empty()) return list;
    if (auto names = Bundles::ReadJson("list", "scenes")) list = names->get<std::vector<std::string>>();
    return list;
}

Event<Scene&>& Scenes::WhenPlacing() {
    return TheState().placing;
}
Scene& Scenes::Kept() {
    return *TheState().kept;
}

// Called when the engine stops. Objects go first, because in their last steps they may still use the lists, or ask for
// another scene, which is then forgotten with the rest.
void Scenes::Clear() {
    State& state = TheState();
    Routines::Clear();
    while (!state.scenes.empty()) Remove(*state.scenes.back());
    for (Scene* scene : {state.kept.get(), state.templates.get()}) LifeCycle::TakeAllApart(*scene);
    LifeCycle::Clear();
    CancelLoads();
    state.templatesByName.clear();
    state.placing.RemoveAll();
    state.next.reset();
    state.leaving.clear();
    state.activeWish.clear();
    state.buildList.clear();
}

// Returns an empty reference, and logs that once, for a template that doesn't exist.
Ref<SceneObject> Templates::Find(std::string_view name) {
    const auto known = TheState().templatesByName.find(std::string(name));
    const bool isLoaded = known != TheState().templatesByName.end() && known->second;
    return isLoaded ? known->second : LoadTemplate(name);
}

bool Templates::Has(std::string_view name) {
    auto known = TheState().templatesByName.find(std::string(name));
    return (known != TheState().templatesByName.end() && known->second) || Bundles::Has("template", name);
}

std::vector<Ref<SceneObject>> Templates::Loaded() {
    return TheState().templates->Roots();
}

Ref<SceneObject> Templates::Keep(const Ref<SceneObject>& object) {
    LifeCycle::MoveToScene(*object, *TheState().templates);
    TheState().templatesByName[object->name] = object;
    return object;
}

void KeepAcrossScenes(const Ref<SceneObject>& object) {
    if (object && &object->Root()->GetScene() != &Scenes::Kept())
        LifeCycle::MoveToScene(*object->Root(), Scenes::Kept());
}

static void CollectTagged(SceneObject& object, std::string_view tag, std::vector<Ref<SceneObject>>& found) {
    if (!object.IsActive()) return;
    if (object.tag == tag) found.push_back(object);
    object.EachChild([&](SceneObject& child) { CollectTagged(child, tag, found); });
}

Ref<SceneObject> FindObject(std::string_view name) {
    for (const Ref<Scene>& scene : Scenes::Loaded())
        for (const Ref<SceneObject>& root : scene->Roots()) {
            if (!root->IsActive()) continue;
            if (root->name == name) return root;
            if (Ref<SceneObject> found = root->FindChild(name, !kInactiveToo)) return found;
        }
    return {};
}

std::vector<Ref<SceneObject>> FindAllWithTag(std::string_view tag) {
    std::vector<Ref<SceneObject>> found;
    for (const Ref<Scene>& scene : Scenes::Loaded())
        for (const Ref<SceneObject>& root : scene->Roots()) CollectTagged(*root, tag, found);
    return found;
}

Ref<SceneObject> FindWithTag(std::string_view tag) {
    std::vector<Ref<SceneObject>> found = FindAllWithTag(tag);
    return found.empty() ? nullptr : found.front();
}
