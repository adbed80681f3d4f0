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
#include "world/variants/choose_variant.h"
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

constexpr int kDefaultLayer = 0;
constexpr std::string_view kLitLayers[] = {"Neutrals_Back", "Neutrals", "Blockades", "Background_01",
                                           "Foreground",    "Machines", "Debris"};
constexpr float kDarkWoodDepth = 0.02f;

// Terrain that is drawn before the heroes.
constexpr std::string_view kLeaves = "F2d_Foreground", kLianas = "F2d_Liana_", kStaging = "F2d_Ruszt_";

bool HasLook(const TerrainRenderer& picture, const char* part) {
    return picture.terrainMaterial && NameHas(picture.terrainMaterial->name, part);
}

// Paints a background in the page's colour. On a main boss's page it keeps the colour of the page before.
void PaintBackground(Color& background, const PageColors& colors, Color colorOfEpilogue) {
    const World& world = *World::FindInstance();
    if (world.worldIndex >= kEpilogue)
        background = colorOfEpilogue;
    else if (world.worldSubIndex < kMainBossPage)
        background = colors[world.worldIndex][world.worldSubIndex];
}

// Gives terrain the inside of one material and the edges of another. A part whose material is missing stays as it is.
void ReplaceInsideAndEdges(TerrainPath& path, const Asset<TerrainMaterial>& inside,
                           const Asset<TerrainMaterial>& edges) {
    const Ref<TerrainRenderer> picture = path.GetComponent<TerrainRenderer>();
    const bool staysAsDrawn = !inside && !edges;
    if (!picture || staysAsDrawn) return;
    TerrainLook& look = *picture;
    const auto newInside = inside ? inside->fill : look.fill;
    if (edges) look = *edges; // brings an inside along, which isn't wanted
    look.fill = newInside;
    picture->terrainMaterial = {}; // else the terrain would show that material and not this look
    path.Rebuild();
}

// Asks whether this is terrain before the heroes that is drawn in pencil.
bool IsFrontInPencil(const TerrainPath& path) {
    if (!NameHasAny(path.Name(), {kLeaves, kLianas, kStaging})) return false;
    const Ref<TerrainRenderer> picture = path.GetComponent<TerrainRenderer>();
    return picture && HasLook(*picture, "Sketch");
}

// Gives terrain before the heroes the colours of the page. All other terrain stays as it is.
void ColorFront(TerrainPath& path, const LevelColorReplacements& looks) {
    const std::string& name = path.Name();
    if (NameHas(name, kLeaves))
        ReplaceInsideAndEdges(path, looks.foregroundFillMaterial, looks.foregroundEdgeMaterial);
    else if (NameHas(name, kLianas))
        ReplaceInsideAndEdges(path, nullptr, looks.foregroundEdgeMaterial);
    else if (NameHas(name, kStaging))
        ReplaceInsideAndEdges(path, nullptr, looks.stagingEdgeMaterial);
}

// Hides all terrain in the distance, if this is a part of it.
void HideFarTerrain(const TerrainPath& path) {
    const Ref<SceneObject> group = path.Object().Parent();
    if (group && NameHas(group->name, kFarTerrainGroup)) ShowAll(group->Children(), false);
}

// The player has asked for the plainest backgrounds, which are drawn fastest.
bool IsBackgroundPlain() {
    constexpr size_t kBackground = Index(GameOptions::GraphicQualityElementsNames::Background);
    return GameOptions::FindInstance()->graphicQualities.at(kBackground) == 0;
}

// Returns the colour of leaves, which stay white in pencil.
Color LeavesColor(const SpriteRenderer& leaves, const Level& room) {
    constexpr Color kWhite;
    const int page = World::FindInstance()->worldSubIndex;
    const bool isInPencil = room.isSecretLevel || room.isStoryLevel || room.isSketchActive;
    const bool hasPageColor = page <= kMainBossPage;
    if (isInPencil || !hasPageColor) return kWhite;
    const bool isFar = leaves.Position().z == kFarLeavesDepth;
    return isFar ? kFarLeaves[page] : kNearLeaves[page];
}

// A drawing in pencil has no rock behind the room, and no shadows.
bool IsLeftOutInPencil(const TerrainPath& path) {
    return NameHasAny(path.Name(), {"F2d_BlockadesBack_", "F2d_BlockadesShadow"});
}

// Returns none for terrain that has no look in pencil.
Asset<TerrainMaterial> PencilLookOf(const TerrainPath& path, const TerrainRenderer& picture,
                                    const LevelColorReplacements& looks) {
    const std::string& name = path.Name();
    if (NameHas(name, "F2d_Blockades")) {
        const bool isAroundRoom = path.fill == TerrainFill::InvertedClosed;
        return isAroundRoom ? looks.blockadesInvertedSketchTerrainMaterial : looks.blockadesClosedSketchTerrainMaterial;
    }
    if (NameHas(name, "OneWay")) return looks.oneWaySketchTerrainMaterial;
    if (NameHas(name, "Spikes")) {
        const bool isOnWall = HasLook(picture, "Wall") && !HasLook(picture, "Ground");
        return isOnWall ? looks.spikesWallSketchTerrainMaterial : looks.spikesGroundSketchTerrainMaterial;
    }
    const bool isLadder = NameHas(name, "Ruszt") || HasLook(picture, "BB_MoveTrack");
    return isLadder ? looks.ladderSketchTerrainMaterial : Asset<TerrainMaterial>();
}

// Returns none in the epilogue. The world still has those of the book before there.
Ref<LevelColorReplacements> PencilLooksOfBook() {
    const World& world = *World::FindInstance();
    return world.worldIndex < kEpilogue ? world.sketchMaterialReplacements : nullptr;
}

// Terrain behind the front is hidden for as long as the room is in pencil.
void HideInPencil(SceneObject& terrain) {
    if (!terrain.GetComponent<DisableMeshRendererInSketch>()) terrain.AddComponent<DisableMeshRendererInSketch>();
}

// Adds what switches the terrain between two looks. The one in ink is on its list as soon as it is added.
Ref<TerrainSketchMaterialReplacement> AddSwitcher(SceneObject& terrain, const Asset<TerrainMaterial>& inPencil) {
    const Ref<TerrainSketchMaterialReplacement> switcher = terrain.AddComponent<TerrainSketchMaterialReplacement>();
    switcher->materials.push_back(inPencil);
    return switcher;
}

// Lets the terrain turn into pencil with the room, in the look in pencil that it was drawn with, or else in this one.
void GivePencilLook(SceneObject& terrain, const Asset<TerrainMaterial>& inPencil) {
    const Ref<TerrainSketchMaterialReplacement> own = terrain.GetComponent<TerrainSketchMaterialReplacement>();
    const Ref<TerrainSketchMaterialReplacement> switcher = own ? own : AddSwitcher(terrain, inPencil);
    switcher->RefreshMaterials(); // shows the ground as the room is drawn now
}

// Prepares terrain for a room that turns into pencil and back: gives it a look for that time, or lets it be hidden.
void PrepareForPencil(const TerrainPath& path, const TerrainRenderer& picture, const LevelColorReplacements& looks) {
    if (IsLeftOutInPencil(path))
        HideInPencil(path.Object());
    else if (const Asset<TerrainMaterial> inPencil = PencilLookOf(path, picture, looks))
        GivePencilLook(path.Object(), inPencil);
}

// Draws terrain in pencil for good, or hides it if a sketch leaves it out.
void TurnIntoPencil(const TerrainPath& path, TerrainRenderer& picture, const LevelColorReplacements& looks) {
    const auto colorsByPage = path.GetComponent<ChooseTerrainWorldAppearance>();
    if (colorsByPage) colorsByPage->SetEnabled(false); // else it would bring the page's colours back
    if (IsLeftOutInPencil(path))
        picture.SetEnabled(false);
    else if (const Asset<TerrainMaterial> inPencil = PencilLookOf(path, picture, looks))
        picture.terrainMaterial = inPencil;
}

// Gives all ground and rock the page's colours, except what stands before the heroes in pencil. Terrain in the distance
// is hidden if the player wants plain backgrounds.
void ColorTerrain(const Scene& scene) {
    const Ref<LevelColorReplacements> looks = World::FindInstance()->levelColorReplacements;
    const bool hidesFarTerrain = IsBackgroundPlain();
    for (const Ref<TerrainPath>& path : FindAllIn<TerrainPath>(scene)) {
        ColorRockBehind(*path);
        if (looks && !IsFrontInPencil(*path)) ColorFront(*path, *looks);
        if (hidesFarTerrain) HideFarTerrain(*path);
    }
}

void ColorLeaves(const Level& room) {
    for (const Ref<SpriteRenderer>& picture : FindAllIn<SpriteRenderer>(*room.loadedScene, Inactive::Include))
        if (NameHas(picture->Name(), "W01_Fore_")) picture->color = LeavesColor(*picture, room);
}

// Asks whether lamps shine on this picture. They do so only on some layers of a room.
bool TakesLight(const SpriteRenderer& picture) {
    const int layer = picture.Object().layer;
    const bool isOfRoom = layer == kDefaultLayer || layer == kForegroundLayer || layer == kNeutralsLayer;
    if (!isOfRoom || !picture.sortingLayer) return false;
    return std::ranges::count(kLitLayers, picture.sortingLayer->name) != 0;
}

// Sets the depth of all that is of wood in a dark backdrop.
void SetDepthOfWood(const Ref<SceneObject>& backdrop) {
    const Ref<SceneObject> props = CommonTools::FindInHierarchy(backdrop, "Neutrals", /*containsName=*/true);
    if (!props) return;
    for (const Ref<SceneObject>& prop : props->Children())
        if (NameHas(prop->name, "Wood")) prop->SetLocalPosition(Vec3(prop->LocalPosition(), kDarkWoodDepth));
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

// Gives rock that is seen behind the room the colours of the page; all other terrain stays as it is. Also called for
// rock that comes later, like that around a dark entrance.
void ColorRockBehind(TerrainPath& path) {
    const Ref<LevelColorReplacements> looks = World::FindInstance()->levelColorReplacements;
    const bool isBehindRoom = NameHas(path.Name(), "F2d_BlockadesBack_");
    if (looks && isBehindRoom)
        ReplaceInsideAndEdges(path, looks->backgroundFillMaterial, looks->backgroundEdgeMaterial);
}

// Draws a room in pencil for good. Its ground and rock turn at once, and all else when it has started.
void DrawGroundInPencil(const Scene& scene) {
    const Ref<LevelColorReplacements> looks = PencilLooksOfBook();
    if (!looks) return;
    for (const Ref<TerrainPath>& path : FindAllIn<TerrainPath>(scene))
        if (const Ref<TerrainRenderer> picture = path->GetComponent<TerrainRenderer>())
            TurnIntoPencil(*path, *picture, *looks);
    const Ref<SceneObject> geometry = scene.Root("__LevelGeometry");
    if (geometry) geometry->AddComponent<RoomInPencil>(); // which turns all else
}

// Gives the room, and what is seen behind it and behind the map, the colours of its page.
void Level::UpdateLevelColor() {
    if (!loadedScene) return;
    ColorTerrain(*loadedScene);
    ColorLeaves(*this);
    if (GameMaster::mainCamera)
        PaintBackground(GameMaster::mainCamera->cameraComponent->background, kBehindRooms, kBehindEpilogue);
    UpdateWorldMapBackgroundColor();
}

void Level::UpdateWorldMapBackgroundColor() {
    const Ref<WorldMap> map = World::FindInstance()->worldMap;
    if (map && map->backgroundImage) PaintBackground(map->backgroundImage->color, kBehindMap, Color());
}

// Prepares ground and rock for a room that turns into pencil and back while it is played. Nothing turns yet. All pieces
// also get the light that the player's options ask for.
void Level::AddSketchLevelColor() {
    const Ref<LevelColorReplacements> looks = PencilLooksOfBook();
    for (const Ref<TerrainPath>& path : FindAllIn<TerrainPath>(*loadedScene)) {
        const Ref<TerrainRenderer> picture = path->GetComponent<TerrainRenderer>();
        if (!picture) continue;
        UpdateLighting(*picture);
        if (looks) PrepareForPencil(*path, *picture, *looks);
    }
}

// Called for a dark room. Shows the dark backdrop, if one was drawn for the room, and sets the depth of the wood in it.
void Level::EnableDarkness() {
    const Ref<SceneObject> data = loadedScene->Root("__LevelData");
    const Ref<SceneObject> backdrop = data ? data->FindChild("BGR_DARK") : nullptr;
    if (!backdrop) return;
    backdrop->AddComponent<SketchbookDisableObject>(); // hides it in pencil, where a room is never dark
    backdrop->SetActive(true);
    SetDepthOfWood(backdrop);
}

// Lets the room's lamps shine on a picture if the player's options have that switched on. Then the picture gets a
// material that takes light, in place of the default one for sprites.
void Level::ReplaceSpritesDefault(SpriteRenderer& spriteRenderer) {
    if (!TakesLight(spriteRenderer)) return;
    const bool areLightsOn = GameOptions::dynamicLightsQualityValue == 1;
    SetLit(spriteRenderer, areLightsOn, PrefabReference::GetInstance()->SpritesDefaultWithLightingCopy);
}
