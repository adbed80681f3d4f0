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

// Returns where a point of the room's scene is on the page, in cells, but no nearer to the room's border than `margin`.
Vec2 PlaceOnGrid(const Level& room, Vec2 inRoom, float margin) {
    constexpr Vec2 kCell = LevelDescription::LevelSegmentSize;
    const Vec2 onPage = room.position + inRoom;
    const Vec2 least = room.gridPosition + Vec2{margin, margin};
    const Vec2 most = room.gridPosition + room.gridSize - Vec2{margin, margin};
    return {std::clamp(onPage.x / kCell.x, least.x, most.x), std::clamp(onPage.y / kCell.y, least.y, most.y)};
}

void DestroyChildren(const Ref<SceneObject>& layer) {
    for (const Ref<SceneObject>& child : layer->Children()) DestroyNow(child);
}

// Puts a marker at the middle of the room, once: `isMarked` is the room's note of that. Later calls return none.
Ref<SceneObject> MarkOnce(const Level& room, bool& isMarked, std::string_view icon, const Ref<SceneObject>& layer) {
    if (isMarked) return {};
    isMarked = true;
    return PutOnMap(PrefabReference::GetPrefab(icon), layer, (room.gridPosition + room.gridSize / 2) * kTileSize);
}

// Marks the room's package where it stands, or at the middle of the room as long as nobody has seen it.
Ref<SceneObject> MarkPackageOnce(Level& room, const Ref<SceneObject>& layer) {
    const Ref<SceneObject> marker = MarkOnce(room, room.packagePlacedOnMap, "Icon_Package", layer);
    const bool isPlaceKnown = room.packageMark.place != Vec3();
    if (marker && isPlaceKnown) marker->SetLocalPosition(room.packageMark.place);
    return marker;
}

// In the epilogue the gutters between rooms are wider, so the passage through one is drawn wider, too. That widens the
// arrow on it as well, which is its child and so is narrowed again.
void FitToWideGutter(SceneObject& passage, bool isThroughFloor) {
    passage.SetLocalScale(isThroughFloor ? Vec3{1, 2, 1} : Vec3{2, 1, 1});
    passage.Child(0)->SetLocalScale({0.5f, 1, 1});
}

// Returns the contract by which a hero has promised to kill an enemy, if any; of two the second hero's.
Ref<ContractKillChallengeComponent> FindContract() {
    Ref<ContractKillChallengeComponent> found;
    for (const WorldMap::Hero& hero : SessionData::FindInstance()->activePlayers)
        if (const auto contract = hero->GetComponent<ContractKillChallengeComponent>()) found = contract;
    return found;
}

// Returns 0 for the first of a row of cells, 2 for the last, and 1 between.
int PlaceInRow(float cell, float length) {
    if (cell == 0) return 0;
    return cell == length - 1 ? 2 : 1;
}
}

// Copies a template into a layer of the map, and returns the copy.
Ref<SceneObject> PutOnMap(const Ref<SceneObject>& original, const Ref<SceneObject>& layer, Vec2 position) {
    const Ref<SceneObject> copy = Instantiate(original, layer);
    copy->SetLocalPosition(position);
    return copy;
}

// Returns where the mark of something in a room stands on the map: inside that room, off its border.
Vec2 PlaceOnMap(const Level& room, Vec2 inRoom) {
    return PlaceOnGrid(room, inRoom, kMarkInside) * kTileSize;
}

// Returns where an object of the current room is on the page, in cells.
Vec3 WorldMap::TransformToGridPosition(const SceneObject& objectTransform) {
    return PlaceOnGrid(*CurrentRoom(), objectTransform.Position(), kHeroInside);
}

// Returns the same place in the units of the map.
Vec3 WorldMap::TransformToCanvasPosition(const SceneObject& objectTransform) {
    return Vec2(TransformToGridPosition(objectTransform)) * kTileSize;
}

// Returns which picture shows this cell of a room. The room's shape and the cell's place in it decide:
//
//     0 1 2      12
//     3 4 5   9  11   13 14 15
//     6 7 8      10
int WorldMap::TileIndex(Vec2 cellInRoom, Vec2 roomSize) {
    const int column = PlaceInRow(cellInRoom.x, roomSize.x), row = PlaceInRow(cellInRoom.y, roomSize.y);
    const bool isWide = roomSize.x > 1, isHigh = roomSize.y > 1;
    if (isWide && isHigh) return 3 * (2 - row) + column;
    if (isHigh) return 10 + row;
    if (isWide) return 13 + column;
    return 9;
}

// Returns the picture with this number, in ink or in the epilogue's pencil.
Asset<Sprite> WorldMap::GetMapTile(int idx, bool filled) const {
    if (world->worldIndex == kEpilogue) return filled ? sketchMapTilesFilled.at(idx) : sketchMapTiles.at(idx);
    return filled ? mapTilesFilled.at(idx) : mapTiles.at(idx);
}

// Draws the map of the page that the World has now, in place of the last one. All of it begins hidden, and OnShow shows
// what the heroes know. Each room remembers which markers it has, so a page can be drawn only once.
void WorldMap::Generate(World& pageOwner) {
    world = pageOwner; // the map keeps it, to look its rooms up
    BeginEmptyMap();
    for (int x = 0; x < world->levelsGrid.sizeX; ++x)
        for (int y = 0; y < world->levelsGrid.sizeY; ++y) {
            const bool hasRoom = bool(world->levelsGrid.At(x, y));
            if (hasRoom) DrawCell(x, y);
        }
    GeneratePlayerIcons();
    if (isDevModeMapRevealed) RevealMap();
    backgroundImage->Object().SetLocalScale({1, 1, 1});
    inGameMap->SetActive(false); // until a player opens it
}

// Draws one cell of a room, with the passages that lead out of the room and the markers of what is in it.
void WorldMap::DrawCell(int x, int y) {
    const std::shared_ptr<Level> room = world->levelsGrid.At(x, y);
    PlaceTiles(x, y);
    PlaceEntrances(room);
    PlaceMarkers(*room, x, y);
    PlaceEpilogueDoorMarker(*room, x, y);
    PlaceNinjaChallengeMarker(room, x, y);
}

// Takes the last page off the map, and gives the map's lists the size of the new one.
void WorldMap::BeginEmptyMap() {
    tilesGroup = Object().FindChild("Tiles");
    entrancesGroup = Object().FindChild("Entrances");
    entrancesGroupFastTravel = Object().Parent()->FindChild("Enterances_FastTravelMarkers");
    CleanIntrestPoints(); // on all layers, so these must be known

    const int width = world->levelsGrid.sizeX, height = world->levelsGrid.sizeY;
    mapTilesImagesGrid = ninjaTargetMarkers = epilogueDoorMarkers = {width, height};
    packageMarkers = bossMarkers = secretMarkers = {width, height};
    entrancesImages.clear();
}

// Takes away all that was drawn of the last page.
void WorldMap::CleanIntrestPoints() {
    for (const Ref<SceneObject>& layer : {tilesGroup, entrancesGroup, entrancesGroupFastTravel, packagesGroup,
                                          bossesGroup, secretGroup, ninjaMarkerGroup, epilogueDoorGroup})
        DestroyChildren(layer);
}

// Draws one cell. Its picture shows on which sides the room goes on.
void WorldMap::PlaceTiles(int levelX, int levelY) {
    const Level& room = *world->levelsGrid.At(levelX, levelY);
    const Vec2 cell{float(levelX), float(levelY)};
    const int index = TileIndex(cell - room.gridPosition, room.gridSize);
    const Ref<SceneObject> tile = PutOnMap(PrefabReference::GetPrefab("MapTile"), tilesGroup, cell * kTileSize);
    tile->GetComponent<Image>()->sprite = GetMapTile(index, /*filled=*/false);
    tile->GetComponent<MapTile>()->SetImageIndex(index);
    mapTilesImagesGrid.At(levelX, levelY) = tile;
}

// Draws the room's passages to the right and upward, once. Its neighbours draw the others.
void WorldMap::PlaceEntrances(const std::shared_ptr<Level>& level) {
    if (level->haveEntrancesBeenPlacedOnMap) return;
    level->haveEntrancesBeenPlacedOnMap = true;
    for (int i = 0; i < int(level->description.entrancesDirections.size()); ++i) {
        const Direction side = level->description.entrancesDirections[i];
        const bool isDrawnHere = side == Direction::Right || side == Direction::Up;
        if (isDrawnHere && !level->IsEntranceClosed(i)) PlacePassage(level, i);
    }
}

// Draws a passage on the border between two rooms, and lists it. Positions are in cells of the page.
void WorldMap::PlacePassage(const std::shared_ptr<Level>& level, int entrance) {
    const Vec2 border = level->entrancesCastOntoGridPositions.at(entrance);
    const Vec2 cellBehindBorder = level->GetEntranceTargetGridPosition(entrance);
    const Vec2 cellBeforeBorder = border - (cellBehindBorder - border); // as far away on the other side
    const Direction side = level->description.entrancesDirections[entrance];
    const bool isThroughFloor = side == Direction::Up; // else through a wall
    const auto& [throughWall, throughFloor] = entrancesSprites;

    const Ref<SceneObject> drawn = PutOnMap(PrefabReference::GetPrefab("Entrance"), entrancesGroup, border * kTileSize);
    drawn->GetComponent<Image>()->sprite = isThroughFloor ? throughFloor : throughWall;
    if (world->worldIndex >= kEpilogue) FitToWideGutter(*drawn, isThroughFloor);
    entrancesImages.push_back({.image = drawn->GetComponent<Image>(),
                               .fromLevel = level,
                               .toLevel = world->GetLevelFromGridPosition(cellBehindBorder),
                               .fromCoords = cellBeforeBorder,
                               .toCoords = cellBehindBorder,
                               .direction = side,
                               .entranceIndex = entrance});
}

// Called for each cell of a room. Marks what there is in the room, for which only its first cell gets the markers.
void WorldMap::PlaceMarkers(Level& level, int levelX, int levelY) {
    IntrestPoint& package = packageMarkers.At(levelX, levelY);
    IntrestPoint& boss = bossMarkers.At(levelX, levelY);
    IntrestPoint& secret = secretMarkers.At(levelX, levelY);
    const bool isWithPackage = level.hasPackage || level.hadPackage; // one that is used up stays on the map
    const bool isArena = !level.description.bosses.empty();
    if (isWithPackage) package.markerObject = MarkPackageOnce(level, packagesGroup);
    if (isArena) boss.markerObject = MarkOnce(level, level.bossPlacedOnMap, "Icon_Boss", bossesGroup);
    if (level.hasSecretEntrance)
        secret.markerObject = MarkOnce(level, level.secretPlacedOnMap, "Icon_Secret", secretGroup);
    for (const IntrestPoint* point : {&package, &boss, &secret}) point->SetActive(false); // until the heroes find it
}

// Marks the epilogue's first room, whose doors open when three bosses are dead.
void WorldMap::PlaceEpilogueDoorMarker(Level& level, int levelX, int levelY) {
    const bool hasEpilogueDoors = world->worldIndex == kEpilogue && &level == world->initialLvl.get();
    if (!hasEpilogueDoors) return;
    epilogueDoorMarkers.At(levelX, levelY) =
        MarkOnce(level, level.epilogueDoorMarkerPlacedOnMap, "Icon_EpilogueDoor", epilogueDoorGroup);
}

// Marks the room of an enemy whom a hero has promised to kill, with the time that is left for it.
void WorldMap::PlaceNinjaChallengeMarker(const std::shared_ptr<Level>& level, int levelX, int levelY) {
    if (!level->hasNinjaTarget) return;
    const Ref<SceneObject> marker =
        MarkOnce(*level, level->ninjaTargetPlacedOnMap, "Icon_Ninja_Target", ninjaMarkerGroup);
    if (!marker) return; // it has one from another of its cells
    ninjaTargetMarkers.At(levelX, levelY) = marker;
    ConnectTimer(*marker);
}

// Lets the marker of an enemy whom a hero has promised to kill show how much time is left for that.
void WorldMap::ConnectTimer(const SceneObject& ninjaMarker) {
    ninjaMarkerTimer = nullptr;
    const Ref<ContractKillChallengeComponent> contract = FindContract();
    if (!contract) return;
    connectedChallengeComponent = contract;
    ninjaMarkerTimer = ninjaMarker.FindChild("TimerText")->GetComponent<Text>();
    ninjaMarkerTimer->Object().SetActive(true);
}

// Moves the marker of the secret in the heroes' room, whose first cell is [iX, iY], to where they have found it.
void WorldMap::MoveSecretEnterenceOnCanvas(const SecretEntrance& secretEntrance, int iX, int iY) {
    if (!secretMarkers.Has(iX, iY)) return;
    const Ref<SceneObject>& marker = secretMarkers.At(iX, iY).markerObject;
    if (marker) marker->SetLocalPosition(PlaceOnMap(*CurrentRoom(), secretEntrance.Position()));
}

// Gives each living hero an icon. Only while there are two, the first one has a colour of his own.
void WorldMap::GeneratePlayerIcons() {
    DestroyChildren(playerIconParent);
    playerIcons.clear();
    iconOwners = SessionData::FindInstance()->alivePlayers; // in the order of their icons
    for (size_t i = 0; i < iconOwners.size(); ++i) {
        const bool isFirstOfTwo = i == 0 && iconOwners.size() > 1;
        const Color color = isFirstOfTwo ? CommonTools::player1CoopColor : CommonTools::player2CoopColor;
        const Ref<SceneObject> icon = PutOnMap(PrefabReference::GetPrefab("Icon_Player"), playerIconParent, {});
        for (const Ref<Image>& picture : icon->GetComponentsInChildren<Image>(kInactiveToo)) picture->color = color;
        playerIcons.push_back(icon->GetComponentInChildren<Image>(kInactiveToo));
    }
}
COMPONENT(WorldMap)
