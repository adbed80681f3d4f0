// A room's rock gets its final shape, and what depends on that shape is made.
#include "common/current.h"
#include "common/layers.h"
#include "common/search.h"
#include "core/game_master.h"
#include "engine/log.h"
#include "engine/physics/flying_agent.h"
#include "engine/render/terrain_renderer.h"
#include "world/generator/room_names.h"
#include "world/props/lit_terrain.h"
#include "world/props/shadows.h"
#include "world/rooms/level_colors.h"
#include "world/variants/choose_epilogue_setting_variant.h"
#include "world/variants/choose_geometry.h"
#include "world/world.h"

namespace {
constexpr std::string_view kOutline = "F2d_Blockades", kBackOutline = "F2d_BlockadesBack_01";

bool IsBackRock(const TerrainPath& path) {
    return NameHas(path.Name(), "F2d_BlockadesBack") && !NameHas(path.Name(), "(Clone)");
}
// The room's outline or an island in it.
bool IsSolidRock(const TerrainPath& path) {
    return NameHas(path.Name(), kOutline) && !NameHasAny(path.Name(), {"F2d_BlockadesBack", "(Clone)"});
}

Ref<TerrainPath> FindPath(const Scene& scene, std::string_view name) {
    const Ref<SceneObject> object = CommonTools::FindObjectInScene(scene, name);
    return object ? object->GetComponent<TerrainPath>() : nullptr;
}

// In the epilogue a room may have another outline for each of its settings.
TerrainPath& ChooseOutline(const Scene& scene) {
    const Ref<SceneObject> geometry = scene.Root("__LevelGeometry");
    const auto setting = geometry ? geometry->GetComponent<ChooseEpilogueSettingVariant>() : nullptr;
    if (!setting || !IsInEpilogue()) return *FindPath(scene, kOutline);
    setting->ChooseAccordingToEpilogueVariant();
    Ref<TerrainPath> last = FindPath(scene, kOutline);
    for (const Ref<TerrainPath>& path : geometry->GetComponentsInChildren<TerrainPath>())
        if (path->Name() == kOutline) last = path;
    return *last;
}

// Takes out the corners of walled-up openings, and then those that are left in the middle of a straight wall.
void Cut(TerrainPath& path, std::vector<int>& removed) {
    std::ranges::sort(removed);
    path.RemoveVertices(removed);
    std::vector<Vec2>& line = path.vertices;
    for (size_t i = 0; i < line.size() && line.size() > 3;) {
        const size_t middle = (i + 1) % line.size();
        const Vec2 a = line[i], b = line[middle], c = line[(i + 2) % line.size()];
        const bool isStraight = (a.x == b.x && b.x == c.x) || (a.y == b.y && b.y == c.y);
        if (isStraight && std::ranges::none_of(path.excluded, [&](Vec2 p) { return p == a || p == b || p == c; }))
            line.erase(line.begin() + long(middle));
        else
            ++i;
    }
    path.Rebuild();
    if (const auto picture = path.GetComponent<TerrainRenderer>()) UpdateLighting(*picture);
}

void CastShadows(const Scene& scene) {
    const std::vector<Ref<TerrainPath>> paths = FindAllIn<TerrainPath>(scene);
    for (const Ref<TerrainPath>& path : paths) {
        const Ref<TerrainRenderer> picture = path->GetComponent<TerrainRenderer>();
        const bool isFloor =
            NameHas(path->Name(), "OneWay") && !NameHas(path->Name(), "(Clone)") && picture && picture->IsEnabled();
        if (!IsSolidRock(*path) && !isFloor) continue;
        for (const Ref<TerrainPath>& background : paths)
            if (IsBackRock(*background)) shadows::GenerateShadows(*path, *background);
    }
}

void BringToFront(const Scene& scene) {
    if (const Ref<SceneObject> front = scene.Root("__Foreground"))
        GameplayTools::SetChildrenLayers(front, kForegroundLayer);
    if (const Ref<SceneObject> entrances = scene.Root("__Entrances"))
        for (const char* name : {"Foreground", "_Fore"})
            for (const Ref<SceneObject>& object : CommonTools::FindAllInHierarchy(entrances, name, true))
                GameplayTools::SetChildrenLayers(object, kForegroundLayer);
}

Ref<FlightMap> MakeFlightMap(const Scene& scene) {
    const Ref<SceneObject> prefab = GameMaster::gm->pathFindingTemplate;
    const Ref<FlightMap> map = prefab ? Instantiate(prefab)->GetComponent<FlightMap>()
                                      : SceneObject::Make("FlightMap")->AddComponent<FlightMap>();
    for (const Ref<TerrainPath>& path : FindAllIn<TerrainPath>(scene))
        if (path->Name() == kOutline)
            map->outline = path->Outline();
        else if (IsSolidRock(*path))
            map->obstacles.push_back(path->Outline());
    map->Generate();
    return map;
}
}

void Level::ProcessBlockades() {
    const Scene& scene = *loadedScene;
    for (const Ref<ChooseGeometryVariant>& chooser : FindAllIn<ChooseGeometryVariant>(scene)) chooser->Apply();
    for (const Ref<ChooseGeometrySimple>& chooser : FindAllIn<ChooseGeometrySimple>(scene)) chooser->Apply();

    // The numbers count the corners as they were drawn, so these are looked up before any is cut.
    TerrainPath& outline = ChooseOutline(scene);
    for (int index : std::exchange(removedColliderVerts, {}))
        outline.excluded.push_back(outline.vertices.at(size_t(index)));
    Cut(outline, removedEntranceVerts);
    FindLowestCollider();
    for (const Ref<LitTerrain>& island : FindAllIn<LitTerrain>(scene))
        if (!island->lightCollider) island->Rebuild();

    // The room can be played without its back and its shadows.
    try {
        if (const Ref<TerrainPath> back = FindPath(scene, kBackOutline)) {
            Cut(*back, removedEntranceBackgroundVerts);
            CastShadows(scene);
        }
    } catch (const std::exception& error) {
        LogError(error.what());
    }

    if (isSecretLevel || isStoryLevel) {
        DrawGroundInPencil(scene);
    } else if (!isMainBossLevel) {
        UpdateLevelColor();
        AddSketchLevelColor();
    }
    GenerateCollisionRegions();
    BringToFront(scene);
    aiMap = MakeFlightMap(scene); // now, so that the heroes' arrival costs no time
    if (!description.name.starts_with("W00_") && !isBenchmarkLevel) ReplaceEnemies();
}

// Corners that the collider leaves out for now count, too: the heroes will leave through them.
void Level::FindLowestCollider() {
    lowestColliderYPosition = std::numeric_limits<float>::max();
    for (const Ref<TerrainPath>& path : FindAllIn<TerrainPath>(*loadedScene))
        if (path->Object().layer == 0 && path->IsEnabled())
            for (const Vec2 corner : path->vertices)
                lowestColliderYPosition = std::min(lowestColliderYPosition, path->Position().y + corner.y);
}

// The rock never changes after the set-up, so its map is kept.
void Level::CreateAIMap() {
    if (!aiMap) aiMap = MakeFlightMap(*loadedScene);
    aiMap->MakeCurrent();
}

// A box on every edge tells shots whether they kick up grass or chip the rock. The boxes of a kind share an object.
void Level::GenerateCollisionRegions() {
    for (const Ref<TerrainPath>& path : FindAllIn<TerrainPath>(*loadedScene)) {
        if (!IsSolidRock(*path)) continue;
        auto makeRegion = [&](const std::string& surface) {
            const Ref<SceneObject> region = SceneObject::Make(surface + "Collider", path->Object());
            region->SetActive(false);
            region->tag = surface;
            region->layer = Layers::Find("TerrainType");
            return region;
        };
        const Ref<SceneObject> grass = makeRegion("Grass"), rock = makeRegion("Rock");
        const float floorsRun = path->Name() == kOutline ? -1 : 1; // the room's outline has its rock outside
        const std::vector<Vec2>& line = path->vertices;
        for (size_t i = 0; i < line.size(); ++i) {
            const Vec2 way = line[(i + 1) % line.size()] - line[i];
            BoxCollider& box = *(way.y == 0 && floorsRun * way.x > 0 ? grass : rock)->AddComponent<BoxCollider>();
            box.isTrigger = true;
            box.size = {way.x == 0 ? 1 : std::abs(way.x), way.y == 0 ? 1 : std::abs(way.y)};
            box.offset = line[i] + way / 2;
        }
        grass->SetActive(true);
        rock->SetActive(true);
    }
}

void Level::GenerateOneWayList() {
    oneWayPlatformsInLevelGenerated = true;
    oneWayPlatformsInLevel = FindAllIn<Collider>(*loadedScene);
    std::erase_if(oneWayPlatformsInLevel,
                  [](const Ref<Collider>& each) { return each->Object().layer != kOneWayLayer; });
}
