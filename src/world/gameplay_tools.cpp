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

void SwitchForegroundTerrain(const Scene& scene, bool state) {
    const int world = World::FindInstance()->worldIndex;
    if (world < 0 || world >= int(std::size(kForegroundTerrain))) return;
    for (const Ref<TerrainRenderer>& terrain : FindAllIn<TerrainRenderer>(scene))
        if (terrain->terrainMaterial && std::ranges::count(kForegroundTerrain[world], terrain->terrainMaterial->name))
            terrain->Object().SetActive(state);
}
}

void GameplayTools::DisableForegrounds(const Ref<Scene>& activeScene, bool state) {
    constexpr std::string_view kForeground = "Foreground";
    if (activeScene) {
        for (const Ref<SceneObject>& root : activeScene->Roots()) {
            if (root->name.find(kForeground) != std::string::npos) {
                root->SetActive(state);
                continue;
            }
            for (const Ref<SceneObject>& part : CommonTools::FindAllInHierarchy(root, kForeground, true))
                part->SetActive(state);
        }
        SwitchForegroundTerrain(*activeScene, state);
    }
    if (const auto& room = World::FindInstance()->currentLevel) room->UpdateLevelColor();
}

Routine GameplayTools::EnableSketchAfter(float time, std::weak_ptr<Level> room) {
    co_await Seconds(time);
    while (!room.expired() && room.lock() != CurrentRoom()) co_await NextFrame();
    if (!room.expired()) DeveloperTools::EnableSketchSetting(false, false);
}

void GameplayTools::EpilogueForceSetting(Level::EpilogueSetting setting) {
    for (const Ref<Scene>& scene : {Scenes::Find("AdditionalW04S01"), Ref<Scene>(Scenes::Active())}) {
        if (!scene) continue;
        for (const auto& chooser : FindAllIn<ChooseEpilogueSettingVariant>(*scene, Inactive::Include)) {
            chooser->forceSetting = true;
            chooser->forcedSetting = setting;
        }
    }
    if (const auto& room = World::FindInstance()->currentLevel) room->chosenEpilogueSetting = setting;
}
