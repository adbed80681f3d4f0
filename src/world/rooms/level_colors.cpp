// How a room looks on its page: in colour, in pencil, and in the dark.
#include "world/rooms/level_colors.h"

#include "common/colors.h"
#include "common/current.h"
#include "common/layers.h"
#include "common/prefab_reference.h"
#include "common/search.h"
#include "core/game_master.h"
#include "core/settings/game_options.h"
#include "engine/render/camera.h"
#include "engine/render/sprite_renderer.h"
#include "engine/ui/image.h"
#include "presentation/camera/camera_controller.h"
#include "presentation/in_pencil.h"
#include "presentation/lights/lit_sprites.h"
#include "presentation/sketch_switches.h"
#include "world/generator/room_names.h"
#include "world/props/level_color_replacements.h"
#include "world/props/lit_terrain.h"
#include "world/variants/choose_by_world.h"
#include "world/world.h"
#include "world/world_map.h"

namespace {
using CommonTools::Rgb;
using PageColors = Color[3][3]; // by comic book and page

constexpr PageColors kBehindRooms = {{Rgb(89, 162, 230), Rgb(35, 52, 48), Rgb(10, 37, 44)},
                                     {Rgb(8, 14, 15), Rgb(7, 14, 8), Rgb(12, 5, 2)},
                                     {Rgb(8, 14, 15), Rgb(7, 14, 8), Rgb(12, 5, 2)}};
constexpr PageColors kBehindMap = {{Rgb(14, 22, 40), Rgb(35, 52, 48), Rgb(10, 37, 44)},
                                   {Rgb(53, 67, 75), Rgb(28, 71, 44), Rgb(56, 30, 12)},
                                   {Rgb(13, 56, 76), Rgb(11, 60, 16), Rgb(69, 48, 10)}};
constexpr Color kBehindEpilogue = Rgb(181, 181, 181);

// Leaves before the eye, by page. The nearer ones are darker.
constexpr float kFarLeavesDepth = -2;
constexpr Color kFarLeaves[] = {Rgb(2, 51, 71), Rgb(56, 48, 1), Rgb(2, 71, 62), Rgb(2, 71, 62)};
constexpr Color kNearLeaves[] = {Rgb(1, 32, 45), Rgb(36, 31, 1), Rgb(0, 45, 39), Rgb(0, 45, 39)};

constexpr std::string_view kLitLayers[] = {"Neutrals_Back", "Neutrals", "Blockades", "Background_01",
                                           "Foreground",    "Machines", "Debris"};
constexpr float kDarkWoodDepth = 0.02f;

bool HasLook(const TerrainRenderer& picture, const char* part) {
    return picture.terrainMaterial && NameHas(picture.terrainMaterial->name, part);
}

// A main boss's page keeps the colour of the page before.
void TakePageColor(Color& color, const PageColors& colors, Color ofEpilogue) {
    const World& world = *World::FindInstance();
    if (world.worldIndex >= kEpilogue)
        color = ofEpilogue;
    else if (world.worldSubIndex < kMainBossPage)
        color = colors[world.worldIndex][world.worldSubIndex];
}

// Puts the edges of one look around the inside of another. What the page has no look for stays as it was drawn.
void Dress(TerrainPath& path, const Asset<TerrainMaterial>& inside, const Asset<TerrainMaterial>& edges) {
    const Ref<TerrainRenderer> picture = path.GetComponent<TerrainRenderer>();
    if (!picture || (!inside && !edges)) return;
    const Asset<Sprite> fill = inside ? inside->fill : picture->fill;
    if (edges) static_cast<TerrainLook&>(*picture) = *edges;
    picture->fill = fill;
    picture->terrainMaterial = {};
    path.Rebuild();
}

// Returns false for terrain before the heroes that is in pencil just now.
bool ColorTerrain(TerrainPath& path, const LevelColorReplacements& looks) {
    ColorRockBehind(path);
    const std::string& name = path.Name();
    const bool isLeaves = NameHas(name, "F2d_Foreground"), isLiana = NameHas(name, "F2d_Liana_");
    if (!isLeaves && !isLiana && !NameHas(name, "F2d_Ruszt_")) return true;
    if (const Ref<TerrainRenderer> picture = path.GetComponent<TerrainRenderer>();
        picture && HasLook(*picture, "Sketch"))
        return false;
    Dress(path, isLeaves ? looks.foregroundFillMaterial : nullptr,
          isLeaves || isLiana ? looks.foregroundEdgeMaterial : looks.stagingEdgeMaterial);
    return true;
}

// Returns the colour of leaves, which stay white in pencil.
Color LeavesColor(const SpriteRenderer& leaves, const Level& room) {
    const int page = World::FindInstance()->worldSubIndex;
    if (room.isSecretLevel || room.isStoryLevel || room.isSketchActive || page > kMainBossPage) return {};
    return (leaves.Position().z == kFarLeavesDepth ? kFarLeaves : kNearLeaves)[page];
}

bool IsBehindTheFront(const TerrainPath& path) {
    return NameHasAny(path.Name(), {"F2d_BlockadesBack_", "F2d_BlockadesShadow"});
}

Asset<TerrainMaterial> PencilLookOf(const TerrainPath& path, const TerrainRenderer& picture,
                                    const LevelColorReplacements& looks) {
    const std::string& name = path.Name();
    if (NameHas(name, "F2d_Blockades"))
        return path.fill == TerrainFill::InvertedClosed ? looks.blockadesInvertedSketchTerrainMaterial
                                                        : looks.blockadesClosedSketchTerrainMaterial;
    if (NameHas(name, "OneWay")) return looks.oneWaySketchTerrainMaterial;
    if (NameHas(name, "Spikes"))
        return HasLook(picture, "Wall") && !HasLook(picture, "Ground") ? looks.spikesWallSketchTerrainMaterial
                                                                       : looks.spikesGroundSketchTerrainMaterial;
    if (NameHas(name, "Ruszt") || HasLook(picture, "BB_MoveTrack")) return looks.ladderSketchTerrainMaterial;
    return {};
}

// The epilogue has none, and there those of the book before are still around.
Ref<LevelColorReplacements> PencilLooksOfBook() {
    const World& world = *World::FindInstance();
    return world.worldIndex < kEpilogue ? world.sketchMaterialReplacements : nullptr;
}
}

// Turns the lifts, props and whatever else has no twin in pencil into a sketch. It waits until the room's things have
// started, because some choose their pictures then.
class RoomInPencil : public Component {
public:
    void LateUpdate() override {
        for (const Ref<SceneObject>& root : Object().GetScene().Roots()) DrawInPencil(*root);
        SetEnabled(false);
    }
};
COMPONENT(RoomInPencil)

void ColorRockBehind(TerrainPath& path) {
    const Ref<LevelColorReplacements> looks = World::FindInstance()->levelColorReplacements;
    if (looks && NameHas(path.Name(), "F2d_BlockadesBack_"))
        Dress(path, looks->backgroundFillMaterial, looks->backgroundEdgeMaterial);
}

void DrawGroundInPencil(const Scene& scene) {
    const Ref<LevelColorReplacements> looks = PencilLooksOfBook();
    if (!looks) return;
    if (const Ref<SceneObject> geometry = scene.Root("__LevelGeometry")) geometry->AddComponent<RoomInPencil>();
    for (const Ref<TerrainPath>& path : FindAllIn<TerrainPath>(scene)) {
        const Ref<TerrainRenderer> picture = path->GetComponent<TerrainRenderer>();
        if (!picture) continue;
        if (const auto byPage = path->GetComponent<ChooseTerrainWorldAppearance>()) byPage->SetEnabled(false);
        if (IsBehindTheFront(*path))
            picture->SetEnabled(false);
        else if (const Asset<TerrainMaterial> pencil = PencilLookOf(*path, *picture, *looks))
            picture->terrainMaterial = pencil;
    }
}

void Level::UpdateLevelColor() {
    if (!loadedScene) return;
    const Ref<LevelColorReplacements> looks = World::FindInstance()->levelColorReplacements;
    const bool isSparing = GameOptions::FindInstance()->graphicQualities.at(
                               Index(GameOptions::GraphicQualityElementsNames::Background)) == 0;
    for (const Ref<TerrainPath>& path : FindAllIn<TerrainPath>(*loadedScene)) {
        if (looks && !ColorTerrain(*path, *looks)) continue;
        const Ref<SceneObject> group = path->Object().Parent();
        if (isSparing && group && NameHas(group->name, kFarTerrainGroup))
            for (const Ref<SceneObject>& child : group->Children()) child->SetActive(false);
    }
    for (const Ref<SpriteRenderer>& picture : FindAllIn<SpriteRenderer>(*loadedScene, Inactive::Include))
        if (NameHas(picture->Name(), "W01_Fore_")) picture->color = LeavesColor(*picture, *this);
    if (GameMaster::mainCamera)
        TakePageColor(GameMaster::mainCamera->cameraComponent->background, kBehindRooms, kBehindEpilogue);
    UpdateWorldMapBackgroundColor();
}

void Level::UpdateWorldMapBackgroundColor() {
    const Ref<WorldMap> map = World::FindInstance()->worldMap;
    if (map && map->backgroundImage) TakePageColor(map->backgroundImage->color, kBehindMap, Color());
}

void Level::AddSketchLevelColor() {
    const Ref<LevelColorReplacements> looks = PencilLooksOfBook();
    for (const Ref<TerrainPath>& path : FindAllIn<TerrainPath>(*loadedScene)) {
        SceneObject& terrain = path->Object();
        const Ref<TerrainRenderer> picture = terrain.GetComponent<TerrainRenderer>();
        if (!picture) continue;
        UpdateLighting(*picture);
        if (!looks) continue;
        if (IsBehindTheFront(*path)) {
            if (!terrain.GetComponent<DisableMeshRendererInSketch>())
                terrain.AddComponent<DisableMeshRendererInSketch>();
        } else if (const Asset<TerrainMaterial> pencil = PencilLookOf(*path, *picture, *looks)) {
            if (!terrain.GetComponent<TerrainSketchMaterialReplacement>())
                terrain.AddComponent<TerrainSketchMaterialReplacement>()->materials.push_back(pencil);
            terrain.GetComponent<TerrainSketchMaterialReplacement>()->RefreshMaterials();
        }
    }
}

void Level::EnableDarkness() {
    const Ref<SceneObject> data = loadedScene->Root("__LevelData");
    const Ref<SceneObject> dark = data ? data->FindChild("BGR_DARK") : nullptr;
    if (!dark) return;
    dark->AddComponent<SketchbookDisableObject>();
    dark->SetActive(true);
    const Ref<SceneObject> props = CommonTools::FindInHierarchy(dark, "Neutrals", true);
    if (!props) return;
    for (const Ref<SceneObject>& prop : props->Children())
        if (NameHas(prop->name, "Wood")) prop->SetLocalPosition(Vec3(prop->LocalPosition(), kDarkWoodDepth));
}

void Level::ReplaceSpritesDefault(SpriteRenderer& spriteRenderer) {
    const int layer = spriteRenderer.Object().layer;
    if (layer != 0 && layer != kForegroundLayer && layer != kNeutralsLayer) return;
    if (!spriteRenderer.sortingLayer || !std::ranges::count(kLitLayers, spriteRenderer.sortingLayer->name)) return;
    SetLit(spriteRenderer, GameOptions::dynamicLightsQualityValue == 1,
           PrefabReference::GetInstance()->SpritesDefaultWithLightingCopy);
}
