#include "common/colors.h"
#include "common/current.h"
#include "common/prefab_reference.h"
#include "core/run/session_data.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "npcs/secret_entrance.h"
#include "progression/challenge_component.h"
#include "world/map/map_layers.h"
#include "world/map_render_camera.h"
#include "world/world.h"
#include "world/world_map.h"

namespace {
constexpr Vec2 kTileSize{WorldMap::tileSizeX, WorldMap::tileSizeY};
constexpr float kHeroInside = 0.1f, kMarkInside = 0.26f; // cells from the room's border, which a mark must not cover

Vec2 PlaceOnGrid(const Level& room, Vec2 inRoom, float inside) {
    constexpr Vec2 kCell = LevelDescription::LevelSegmentSize;
    const Vec2 onPage = room.position + inRoom, border{inside, inside};
    const Vec2 least = room.gridPosition + border, most = room.gridPosition + room.gridSize - border;
    return {std::clamp(onPage.x / kCell.x, least.x, most.x), std::clamp(onPage.y / kCell.y, least.y, most.y)};
}

void DestroyChildren(const Ref<SceneObject>& layer) {
    for (const Ref<SceneObject>& child : layer->Children()) DestroyNow(child);
}

// Puts a marker at the middle of a room that wants one and has none yet. Returns none otherwise.
Ref<SceneObject> MarkRoom(const Level& room, bool isWanted, bool& isPlaced, std::string_view icon,
                          const Ref<SceneObject>& layer) {
    if (!isWanted || std::exchange(isPlaced, true)) return {};
    return PutOnMap(PrefabReference::GetPrefab(icon), layer, (room.gridPosition + room.gridSize / 2) * kTileSize);
}

// Returns 0 for the first of a row of cells, 2 for the last, and 1 between.
int PlaceInRow(float cell, float length) {
    return cell == 0 ? 0 : cell == length - 1 ? 2 : 1;
}
}

Ref<SceneObject> PutOnMap(const Ref<SceneObject>& original, const Ref<SceneObject>& layer, Vec2 position) {
    const Ref<SceneObject> copy = Instantiate(original, layer);
    copy->SetLocalPosition(position);
    return copy;
}

Vec2 PlaceOnMap(const Level& room, Vec2 inRoom) {
    return PlaceOnGrid(room, inRoom, kMarkInside) * kTileSize;
}

Vec3 WorldMap::TransformToGridPosition(const SceneObject& objectTransform) {
    return PlaceOnGrid(*CurrentRoom(), objectTransform.Position(), kHeroInside);
}

Vec3 WorldMap::TransformToCanvasPosition(const SceneObject& objectTransform) {
    return Vec2(TransformToGridPosition(objectTransform)) * kTileSize;
}

//     0 1 2      12
//     3 4 5   9  11   13 14 15
//     6 7 8      10
int WorldMap::TileIndex(Vec2 cellInRoom, Vec2 roomSize) {
    const int column = PlaceInRow(cellInRoom.x, roomSize.x), row = PlaceInRow(cellInRoom.y, roomSize.y);
    if (roomSize.x > 1 && roomSize.y > 1) return 3 * (2 - row) + column;
    if (roomSize.y > 1) return 10 + row;
    return roomSize.x > 1 ? 13 + column : 9;
}

Asset<Sprite> WorldMap::GetMapTile(int idx, bool filled) const {
    if (world->worldIndex == kEpilogue) return (filled ? sketchMapTilesFilled : sketchMapTiles).at(size_t(idx));
    return (filled ? mapTilesFilled : mapTiles).at(size_t(idx));
}

void WorldMap::Generate(World& pageOwner) {
    world = pageOwner;
    const int width = world->levelsGrid.sizeX, height = world->levelsGrid.sizeY;
    mapTilesImagesGrid = ninjaTargetMarkers = epilogueDoorMarkers = {width, height};
    packageMarkers = bossMarkers = secretMarkers = {width, height};
    entrancesImages.clear();
    tilesGroup = Object().FindChild("Tiles");
    entrancesGroup = Object().FindChild("Entrances");
    entrancesGroupFastTravel = Object().Parent()->FindChild("Enterances_FastTravelMarkers");
    CleanIntrestPoints();

    for (int x = 0; x < width; ++x)
        for (int y = 0; y < height; ++y) {
            const std::shared_ptr<Level> room = world->levelsGrid.At(x, y);
            if (!room) continue;
            PlaceTiles(x, y);
            PlaceEntrances(room);
            PlaceMarkers(*room, x, y);
            PlaceNinjaChallengeMarker(room, x, y);
        }
    GeneratePlayerIcons();
    if (isDevModeMapRevealed) RevealMap();
    backgroundImage->Object().SetLocalScale({1, 1, 1});
    inGameMap->SetActive(false);
}

void WorldMap::CleanIntrestPoints() {
    for (const Ref<SceneObject>& layer : {tilesGroup, entrancesGroup, entrancesGroupFastTravel, packagesGroup,
                                          bossesGroup, secretGroup, ninjaMarkerGroup, epilogueDoorGroup})
        DestroyChildren(layer);
}

void WorldMap::PlaceTiles(int levelX, int levelY) {
    const Level& room = *world->levelsGrid.At(levelX, levelY);
    const Vec2 cell{float(levelX), float(levelY)};
    const int index = TileIndex(cell - room.gridPosition, room.gridSize);
    const Ref<SceneObject> tile = PutOnMap(PrefabReference::GetPrefab("MapTile"), tilesGroup, cell * kTileSize);
    tile->GetComponent<Image>()->sprite = GetMapTile(index, false);
    tile->GetComponent<MapTile>()->SetImageIndex(index);
    mapTilesImagesGrid.At(levelX, levelY) = tile;
}

void WorldMap::PlaceEntrances(const std::shared_ptr<Level>& level) {
    if (std::exchange(level->haveEntrancesBeenPlacedOnMap, true)) return;
    for (int i = 0; i < int(level->description.entrancesDirections.size()); ++i) {
        const Direction side = level->description.entrancesDirections[size_t(i)];
        if (side == Direction::Down || side == Direction::Left || level->IsEntranceClosed(i)) continue;

        const Vec2 onBorder = level->entrancesCastOntoGridPositions.at(size_t(i));
        const Vec2 beyond = level->GetEntranceTargetGridPosition(i);
        const Ref<SceneObject> passage =
            PutOnMap(PrefabReference::GetPrefab("Entrance"), entrancesGroup, onBorder * kTileSize);
        passage->GetComponent<Image>()->sprite = entrancesSprites[side == Direction::Up];
        if (world->worldIndex >= kEpilogue) { // its gutters are wider
            passage->SetLocalScale(side == Direction::Right ? Vec3{2, 1, 1} : Vec3{1, 2, 1});
            passage->Child(0)->SetLocalScale({0.5f, 1, 1});
        }
        entrancesImages.push_back({.image = passage->GetComponent<Image>(),
                                   .fromLevel = level,
                                   .toLevel = world->GetLevelFromGridPosition(beyond),
                                   .fromCoords = onBorder * 2 - beyond,
                                   .toCoords = beyond,
                                   .direction = side,
                                   .entranceIndex = i});
    }
}

void WorldMap::PlaceMarkers(Level& level, int levelX, int levelY) {
    const auto placeHidden = [&](Grid<IntrestPoint>& slots, const Ref<SceneObject>& marker) {
        slots.At(levelX, levelY).markerObject = marker;
        slots.At(levelX, levelY).SetActive(false);
    };
    const bool isArena = !level.description.bosses.empty();
    const Ref<SceneObject> package =
        MarkRoom(level, level.hasPackage || level.hadPackage, level.packagePlacedOnMap, "Icon_Package", packagesGroup);
    if (package && level.packageMark.place != Vec3()) package->SetLocalPosition(level.packageMark.place);
    placeHidden(packageMarkers, package);
    placeHidden(bossMarkers, MarkRoom(level, isArena, level.bossPlacedOnMap, "Icon_Boss", bossesGroup));
    placeHidden(secretMarkers,
                MarkRoom(level, level.hasSecretEntrance, level.secretPlacedOnMap, "Icon_Secret", secretGroup));

    const bool hasDoors = world->worldIndex == kEpilogue && &level == world->initialLvl.get();
    epilogueDoorMarkers.At(levelX, levelY) =
        MarkRoom(level, hasDoors, level.epilogueDoorMarkerPlacedOnMap, "Icon_EpilogueDoor", epilogueDoorGroup);
}

void WorldMap::PlaceNinjaChallengeMarker(const std::shared_ptr<Level>& level, int levelX, int levelY) {
    const Ref<SceneObject> marker =
        MarkRoom(*level, level->hasNinjaTarget, level->ninjaTargetPlacedOnMap, "Icon_Ninja_Target", ninjaMarkerGroup);
    if (!marker) return;
    ninjaTargetMarkers.At(levelX, levelY) = marker;

    ninjaMarkerTimer = nullptr;
    for (const Hero& hero : SessionData::FindInstance()->activePlayers)
        if (const auto contract = hero->GetComponent<ContractKillChallengeComponent>()) {
            connectedChallengeComponent = contract;
            ninjaMarkerTimer = marker->FindChild("TimerText")->GetComponent<Text>();
            ninjaMarkerTimer->Object().SetActive(true);
        }
}

void WorldMap::MoveSecretEnterenceOnCanvas(const SecretEntrance& secretEntrance, int iX, int iY) {
    if (!secretMarkers.Has(iX, iY)) return;
    if (const Ref<SceneObject>& marker = secretMarkers.At(iX, iY).markerObject)
        marker->SetLocalPosition(PlaceOnMap(*CurrentRoom(), secretEntrance.Position()));
}

void WorldMap::GeneratePlayerIcons() {
    DestroyChildren(playerIconParent);
    playerIcons.clear();
    iconOwners = SessionData::FindInstance()->alivePlayers;
    for (size_t i = 0; i < iconOwners.size(); ++i) {
        const Ref<SceneObject> icon = PutOnMap(PrefabReference::GetPrefab("Icon_Player"), playerIconParent, {});
        const bool isFirstOfTwo = i == 0 && iconOwners.size() > 1;
        for (const Ref<Image>& picture : icon->GetComponentsInChildren<Image>(kInactiveToo))
            picture->color = isFirstOfTwo ? CommonTools::player1CoopColor : CommonTools::player2CoopColor;
        playerIcons.push_back(icon->GetComponentInChildren<Image>(kInactiveToo));
    }
}
COMPONENT(WorldMap)
