#include "world/gameplay_tools.h"

#include "common/current.h"
#include "common/search.h"
#include "devtools/developer_tools.h"
#include "engine/render/terrain_renderer.h"
#include "world/variants/choose_epilogue_setting_variant.h"
#include "world/world.h"

namespace {
// Terrain that hangs before the heroes, by comic book. The epilogue has none.
const std::vector<std::string_view> kForegroundTerrain[] = {
    {"W01_Foreground_Leaf_F2D_01", "W01_Foreground_Liana_F2D_01", "W01_Foreground_Liana_F2D_02",
     "W01_Foreground_Liana_F2D_03", "W01_Foreground_Liana_F2D_04", "W01_Foreground_Liana_F2D_05",
     "W01_Foreground_Liana_F2D_06", "W01_Sketch_Foreground_Liana_F2D_01"},
    {"W02_Fore_Chain_01", "W02_Sketch_Chain", "W02_Sketch_Pipe", "W02_Pipes_01", "W02_Pipes_02", "W02_Pipes_03",
     "W02_Pipes_04"},
    {"W03_Foreground_Cable_01", "W03_Foreground_Cable_02", "W03_Foreground_Cable_03", "W03_Foreground_Cable_04",
     "W03_Sketch_Foreground_Cable_01", "W03_Sketch_Foreground_Cable_02", "W03_Sketch_Foreground_Cable_03"}};

// Shows or hides the objects that hang before the heroes. They are known by a part of their names.
void ShowForegroundObjects(const Scene& scene, bool isShown) {
    constexpr std::string_view kForeground = "Foreground";
    for (const Ref<SceneObject>& root : scene.Roots()) {
        const bool isForeground = root->name.find(kForeground) != std::string::npos;
        if (isForeground) {
            root->SetActive(isShown);
            continue;
        }
        for (const Ref<SceneObject>& part : CommonTools::FindAllInHierarchy(root, kForeground, /*containsName=*/true))
            part->SetActive(isShown);
    }
}

// Returns whether that terrain hangs before the heroes, such as lianas. Its material says so, of which each book has
// its own.
bool IsForegroundTerrain(const TerrainRenderer& terrain, int book) {
    const bool hasBookForegrounds = book >= 0 && book < int(std::size(kForegroundTerrain));
    if (!hasBookForegrounds || !terrain.terrainMaterial) return false;
    return std::ranges::count(kForegroundTerrain[book], terrain.terrainMaterial->name) > 0;
}

// Only terrain that is shown can be found. So what this hides stays hidden until its room is loaded anew.
void ShowForegroundTerrain(const Scene& scene, int book, bool isShown) {
    for (const Ref<TerrainRenderer>& terrain : FindAllIn<TerrainRenderer>(scene))
        if (IsForegroundTerrain(*terrain, book)) terrain->Object().SetActive(isShown);
}

void ShowForegrounds(const Scene& scene, int book, bool isShown) {
    ShowForegroundObjects(scene, isShown);
    ShowForegroundTerrain(scene, book, isShown);
}

// Changes the heroes' room from ink to pencil, or from pencil to ink. Its enemies stay as they are.
void SwitchInkAndPencil() {
    DeveloperTools::EnableSketchSetting(/*withEnemies=*/false, /*forceActive=*/false);
}

// Asks all choosers of the scene for that setting. Each changes to it in its next update.
void ForceSetting(const Scene& scene, Level::EpilogueSetting setting) {
    for (const auto& chooser : FindAllIn<ChooseEpilogueSettingVariant>(scene, Inactive::Include)) {
        chooser->forceSetting = true;
        chooser->forcedSetting = setting;
    }
}
}

// Shows or hides what hangs before the heroes in their room, as `isShown` says: players with a slow device can do
// without it.
void GameplayTools::DisableForegrounds(const Ref<Scene>& activeScene, bool isShown) {
    const World& world = *World::FindInstance();
    if (activeScene) ShowForegrounds(*activeScene, world.worldIndex, isShown);
    if (world.currentLevel) world.currentLevel->UpdateLevelColor(); // it leaves out what is hidden, so it comes last
}

// Changes a room from ink to pencil after so many seconds, or back to ink if it is in pencil. If the heroes have left
// it by then, this waits until they are back, because only their room can change.
Routine GameplayTools::EnableSketchAfter(float time, std::weak_ptr<Level> room) {
    co_await Seconds(time);
    while (!room.expired() && room.lock() != CurrentRoom()) co_await NextFrame();
    const bool isPageGone = room.expired();
    if (!isPageGone) SwitchInkAndPencil();
}

// Furnishes the heroes' room for one of the epilogue's three bosses. The backdrop, which all its rooms share, follows.
void GameplayTools::EpilogueForceSetting(Level::EpilogueSetting setting) {
    if (const Ref<Scene> backdrop = Scenes::Find("AdditionalW04S01")) ForceSetting(*backdrop, setting);
    ForceSetting(Scenes::Active(), setting);
    if (const auto& room = World::FindInstance()->currentLevel) room->chosenEpilogueSetting = setting;
}
