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

// In the epilogue a room's rock may depend on who is fought there. Returns what chooses it; none for other rooms.
Ref<ChooseEpilogueSettingVariant> FindChooserOfRock(const Scene& scene) {
    const Ref<SceneObject> rock = scene.Root("__LevelGeometry");
    return rock && IsInEpilogue() ? rock->GetComponent<ChooseEpilogueSettingVariant>() : nullptr;
}

// Returns the outline of the room, in which the heroes walk about. Rooms of the epilogue may have several of that name:
// the common one, and those of which the chooser of the rock shows one, which is the one that counts.
TerrainPath& FindOutline(const Scene& scene) {
    Ref<TerrainPath> outline = FindPath(scene, kOutline);
    if (const Ref<ChooseEpilogueSettingVariant> chooser = FindChooserOfRock(scene))
        for (const Ref<TerrainPath>& path : chooser->GetComponentsInChildren<TerrainPath>()) // only what is shown
            if (path->Name() == kOutline) outline = path;
    return *outline;
}

bool IsStraight(Vec2 a, Vec2 b, Vec2 c) {
    const bool isUpright = a.x == b.x && b.x == c.x, isFlat = a.y == b.y && b.y == c.y;
    return isUpright || isFlat;
}

// Removes corners in the middle of a straight wall, but none of an opening that is only shut for now.
void RemoveNeedlessCorners(TerrainPath& path) {
    const auto isOfShutOpening = [&path](Vec2 corner) { return std::ranges::count(path.excluded, corner) != 0; };
    std::vector<Vec2>& line = path.vertices;
    size_t i = 0;
    while (i < line.size() && line.size() > 3) {
        const size_t middle = (i + 1) % line.size(); // after the last corner comes the first one
        const Vec2 a = line[i], b = line[middle], c = line[(i + 2) % line.size()];
        const bool isNeedless =
            IsStraight(a, b, c) && !isOfShutOpening(a) && !isOfShutOpening(b) && !isOfShutOpening(c);
        if (isNeedless)
            line.erase(line.begin() + long(middle)); // the one behind it may be needless, too, so `i` stays
        else
            ++i;
    }
}

// Walls openings up. Each is a bulge in the outline of the rock, and vanishes with its corners, whose numbers the list
// has. The room keeps that list, and in order.
void WallUp(TerrainPath& path, std::vector<int>& cornersOfOpenings) {
    std::ranges::sort(cornersOfOpenings);
    path.RemoveVertices(cornersOfOpenings);
    RemoveNeedlessCorners(path); // such as those where a bulge began
    path.Rebuild();
    if (const auto picture = path.GetComponent<TerrainRenderer>()) UpdateLighting(*picture);
}

// Asks whether this is a floor that can be jumped through, was drawn with the room, and is seen.
bool IsDrawnOneWayFloor(const TerrainPath& path) {
    const bool isOneWayFloor = NameHas(path.Name(), "OneWay");
    const bool isCopy = NameHas(path.Name(), "(Clone)");
    const Ref<TerrainRenderer> picture = path.GetComponent<TerrainRenderer>();
    const bool isSeen = picture && picture->IsEnabled();
    return isOneWayFloor && !isCopy && isSeen;
}

// Draws the shadows that rock and floors throw on the rock behind them.
void CastShadows(const Scene& scene) {
    const std::vector<Ref<TerrainPath>> paths = FindAllIn<TerrainPath>(scene);
    for (const Ref<TerrainPath>& path : paths) {
        const bool castsShadows = IsSolidRock(*path) || IsDrawnOneWayFloor(*path);
        if (!castsShadows) continue;
        for (const Ref<TerrainPath>& background : paths)
            if (IsBackRock(*background)) shadows::GenerateShadows(*path, *background);
    }
}

// Puts all that stands before the heroes on a layer of its own. It is found by the names of its groups.
void BringToFront(const Scene& scene) {
    if (const Ref<SceneObject> front = scene.Root("__Foreground"))
        GameplayTools::SetChildrenLayers(front, kForegroundLayer);
    const Ref<SceneObject> entrances = scene.Root("__Entrances");
    if (!entrances) return;
    for (const char* name : {"Foreground", "_Fore"})
        for (const Ref<SceneObject>& object : CommonTools::FindAllInHierarchy(entrances, name, /*containsName=*/true))
            GameplayTools::SetChildrenLayers(object, kForegroundLayer);
}

Ref<FlightMap> CreateEmptyFlightMap() {
    const Ref<SceneObject> original = GameMaster::gm->pathFindingTemplate;
    if (original) return Instantiate(original)->GetComponent<FlightMap>();
    return SceneObject::Make("FlightMap")->AddComponent<FlightMap>();
}

// Makes the map by which flyers find their way around the room's rock.
Ref<FlightMap> MakeFlightMap(const Scene& scene) {
    const Ref<FlightMap> map = CreateEmptyFlightMap();
    for (const Ref<TerrainPath>& path : FindAllIn<TerrainPath>(scene)) {
        const bool isOutline = path->Name() == kOutline;
        const bool isIsland = IsSolidRock(*path) && !isOutline;
        if (isOutline) map->outline = path->Outline(); // of several the last one counts
        if (isIsland) map->obstacles.push_back(path->Outline());
    }
    map->Generate();
    return map;
}

// Makes the empty object for all boxes of one kind of surface. It is switched on when they are complete.
Ref<SceneObject> MakeRegion(const std::string& surface, const TerrainPath& path) {
    const Ref<SceneObject> region = SceneObject::Make(surface + "Collider", path.Object());
    region->SetActive(false);
    region->tag = surface;
    region->layer = Layers::Find("TerrainType");
    return region;
}

// Asks whether heroes can walk on this edge of an outline: it is level, and the rock lies below it. Outlines run
// clockwise, so an island's floors run to the right, and those of the room, which has its rock outside, to the left.
bool IsLevelFloor(Vec2 from, Vec2 to, bool isRockOutside) {
    const bool isLevel = from.y == to.y;
    return isLevel && (isRockOutside ? to.x < from.x : to.x > from.x);
}

// Puts a box on an edge of the rock. It is thin if the edge is level or upright; around a slope it is as large as that.
void AddBoxOnEdge(SceneObject& region, Vec2 from, Vec2 to) {
    constexpr float kThickness = 1;
    const Vec2 way = to - from;
    BoxCollider& box = *region.AddComponent<BoxCollider>();
    box.isTrigger = true;
    box.size = {way.x == 0 ? kThickness : std::abs(way.x), way.y == 0 ? kThickness : std::abs(way.y)};
    box.offset = from + way / 2;
}

// Shuts openings that are drawn, but solid until the room is opened: the outline's collider leaves their corners out.
void BarOpenings(TerrainPath& outline, std::vector<int>& cornersOfOpenings) {
    for (const int corner : cornersOfOpenings) outline.excluded.push_back(outline.vertices.at(size_t(corner)));
    cornersOfOpenings.clear();
}

// Shuts the openings that the heroes can't use: some only until the room is opened, the others for good.
void ShutOpenings(Level& room) {
    TerrainPath& outline = FindOutline(*room.loadedScene);
    BarOpenings(outline, room.removedColliderVerts); // first, because walling up renumbers the corners
    WallUp(outline, room.removedEntranceVerts);
}

// Walls the same openings up in the rock behind the room, and draws shadows on it. The room can do without these.
void FinishBackRock(Level& room) {
    try {
        const Ref<TerrainPath> back = FindPath(*room.loadedScene, kBackOutline);
        if (!back) return; // nothing to throw a shadow on
        WallUp(*back, room.removedEntranceBackgroundVerts);
        CastShadows(*room.loadedScene);
    } catch (const std::exception& error) {
        LogError(error.what());
    }
}

// Lets the rock choose its shape. The corners that it lacks are only listed, for ShutOpenings to remove.
void ChooseShapeOfRock(const Scene& scene) {
    for (const Ref<ChooseGeometryVariant>& chooser : FindAllIn<ChooseGeometryVariant>(scene)) chooser->Apply();
    for (const Ref<ChooseGeometrySimple>& chooser : FindAllIn<ChooseGeometrySimple>(scene)) chooser->Apply();
    if (const auto chooser = FindChooserOfRock(scene)) chooser->ChooseAccordingToEpilogueVariant();
}

// Rock has a collider for light, which is made whenever the rock is rebuilt. Islands haven't been until now.
void MakeIslandsStopLight(const Scene& scene) {
    for (const Ref<LitTerrain>& island : FindAllIn<LitTerrain>(scene))
        if (!island->lightCollider) island->Rebuild();
}

// Gives the room's rock its final shape, and then the rock that is seen behind it.
void ShapeRock(Level& room) {
    ChooseShapeOfRock(*room.loadedScene);
    ShutOpenings(room);
    room.NoteLowestRock();
    MakeIslandsStopLight(*room.loadedScene);
    FinishBackRock(room);
}

// Gives the rock its colours. Secret rooms and those of the story are always in pencil; a main boss's keeps what was
// drawn. The others get a look for ink, and one for the time in which an event turns them into pencil.
void ColorRoom(Level& room) {
    const bool isAlwaysInPencil = room.isSecretLevel || room.isStoryLevel;
    if (isAlwaysInPencil) {
        DrawGroundInPencil(*room.loadedScene);
    } else if (!room.isMainBossLevel) {
        room.UpdateLevelColor();
        room.AddSketchLevelColor();
    }
}
}

// The second half of a room's set-up, once its layout is chosen: its rock, and all that depends on the rock.
void Level::ProcessBlockades() {
    ShapeRock(*this); // first, because the other steps go by its final shape
    ColorRoom(*this);
    GenerateCollisionRegions();
    BringToFront(*loadedScene);
    aiMap = MakeFlightMap(*loadedScene); // now, so that the heroes' arrival costs no time

    const bool isLesson = description.name.starts_with("W00_"); // as the rooms of the tutorial are called
    const bool keepsEnemiesAsDrawn = isLesson || isBenchmarkLevel;
    if (!keepsEnemiesAsDrawn) ReplaceEnemies();
}

// Notes how low the room's rock reaches: whoever is below that fell out. Corners that the collider leaves out for now
// count, too, because the heroes will leave through them.
void Level::NoteLowestRock() {
    constexpr int kLayerOfRock = 0; // nothing but solid rock is on it
    lowestColliderYPosition = std::numeric_limits<float>::max();
    for (const Ref<TerrainPath>& path : FindAllIn<TerrainPath>(*loadedScene)) {
        const bool isSolid = path->Object().layer == kLayerOfRock && path->IsEnabled();
        if (!isSolid) continue;
        for (const Vec2 corner : path->vertices)
            lowestColliderYPosition = std::min(lowestColliderYPosition, path->Position().y + corner.y);
    }
}

// The rock never changes after the set-up, so its map is kept.
void Level::CreateAIMap() {
    if (!aiMap) aiMap = MakeFlightMap(*loadedScene);
    aiMap->MakeCurrent();
}

// Puts a box on every edge of the rock. It tells shots whether they kick up grass, which grows on level ground, or chip
// the rock. Each piece of rock has one object for all boxes of grass, and one for those of rock.
void Level::GenerateCollisionRegions() {
    for (const Ref<TerrainPath>& path : FindAllIn<TerrainPath>(*loadedScene)) {
        if (!IsSolidRock(*path)) continue;
        const Ref<SceneObject> grass = MakeRegion("Grass", *path), rock = MakeRegion("Rock", *path);
        const bool isRockOutside = path->Name() == kOutline;
        const std::vector<Vec2>& line = path->vertices;
        for (size_t i = 0; i < line.size(); ++i) {
            const Vec2 from = line[i], to = line[(i + 1) % line.size()];
            const bool hasGrass = IsLevelFloor(from, to, isRockOutside);
            AddBoxOnEdge(hasGrass ? *grass : *rock, from, to);
        }
        grass->SetActive(true);
        rock->SetActive(true);
    }
}

// Lists the floors that can be jumped through.
void Level::GenerateOneWayList() {
    oneWayPlatformsInLevelGenerated = true;
    oneWayPlatformsInLevel = FindAllIn<Collider>(*loadedScene);
    std::erase_if(oneWayPlatformsInLevel,
                  [](const Ref<Collider>& each) { return each->Object().layer != kOneWayLayer; });
}
