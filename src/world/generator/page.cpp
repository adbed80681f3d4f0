#include "common/current.h"
#include "core/run/session_data.h"
#include "engine/log.h"
#include "engine/random.h"
#include "world/generator/room_names.h"
#include "world/world.h"
#include "world/world_generator.h"

namespace {
constexpr int kMostAttempts = 100;
constexpr size_t kScenesOfSmallBuild = 30; // a build with no more than these has no special rooms

// The tutorial's rooms follow kTutorialStart. Each is as wide as the gap to the next.
constexpr std::pair<const char*, int> kTutorialRoomsByColumn[] = {
    {"W00_Room_01_02_02", 3},  {"W00_Room_01_02_05", 4},  {"W00_Room_01_02_07", 7}, {"W00_Room_01_02_10", 10},
    {"W00_Room_01_02_09", 11}, {"W00_Room_01_02_08", 12}, {"W00_Room_01_02_06", 13}};

bool HasSpecialRooms() {
    return Scenes::BuildList().size() > kScenesOfSmallBuild;
}

bool IsPlacedByName(std::string_view name) {
    return name.ends_with('_') || name.starts_with("W00_") ||
           NameHasAny(name, {"_Room_11_00", "_Room_12_00", "Challenge", "Story"});
}
}

void WorldGenerator::Generate() {
    isMainBoss = world.worldSubIndex == kMainBossPage;
    GameData::FindInstance()->heroStats[StatsNames::OnPagePlacedPortals] = 0;
    for (int index = 0; index <= kEpilogue; ++index)
        if (initialLevel.starts_with(WorldPrefix(index))) world.worldIndex = index;

    bool needsStartRoom = true;
    if (initialLevel == kTutorialStart) {
        GenerateTutorial();
    } else if (isMainBoss) {
        GenerateMainBossWorld();
        return;
    } else {
        world.isTutorial = false;
        IsComicBook() ? CreateGrid(6, 4) : CreateGrid(14, 9);
        needsStartRoom = !world.isCheatedLevel;
        if (world.isCheatedLevel) GenerateCheatBossWorld(initialLevel, world.cheatedChosenBoss);
    }
    world.placeAtClosestEntrance = false;
    if (initialLevel.empty()) initialLevel = Scenes::Active().name;

    CollectPool();
    if (needsStartRoom) PlaceStartRoom();
    LayOutRooms();
    FinishPage();
}

void WorldGenerator::GenerateTutorial() {
    GameData::FindInstance()->wasTutorialCompleted = true;
    world.isTutorial = true;
    CreateGrid(15, 1);
    for (const auto& [name, column] : kTutorialRoomsByColumn) {
        const Room room = CreateLevel(FindDescription(name), {float(column), 0});
        room->OpenAllEntrances();
        room->isLeftTopLevel = false;
        AddLevelToWorld(room);
    }
    world.currentLevel = nullptr; // the start room, which is made later, takes this place
    GenerateBenchmarkLevel();
}

void WorldGenerator::GenerateCheatBossWorld(const std::string& levelName, DamageSource bossSource) {
    const LevelDescription& description = FindDescription(levelName);
    const Room room = CreateLevel(description, {0, float(world.worldHeight) - description.RoundedSize().y});
    room->isMainBossLevel = NameHas(levelName, "Main");
    room->chosenBoss = bossSource;
    AddLevelToWorld(room);
    neededBosses = 0;
}

void WorldGenerator::CollectPool() {
    currentWorldLevels.clear();
    chancesInFill.clear();
    const std::string prefix = WorldPrefix(world.worldIndex);
    for (const LevelDescription& description : world.levelDescriptions) {
        if (IsPlacedByName(description.name)) continue;
        if (NameHas(description.name, ".yaml")) {
            LogError("Level descriptions contains scene ", description.name);
        } else if (description.name.starts_with(prefix)) {
            currentWorldLevels.push_back(&description);
            chancesInFill.push_back(ChanceInFill(description));
        }
    }
}

void WorldGenerator::PlaceStartRoom() {
    const LevelDescription& description = FindDescription(initialLevel);
    const Vec2 topLeft{0, float(world.worldHeight) - description.RoundedSize().y};
    const Vec2 middle{float(world.worldWidth / 2), float(world.worldHeight / 2)};
    world.initialLvl = CreateLevel(description, IsComicBook() ? topLeft : middle);
    world.initialLvl->forceNoEnemies = true;
    AddLevelToWorld(world.initialLvl);
    GenerateFirstRoomNpc();
    world.lastPageHasChallenge = world.initialLvl->hasNPC != NPCType::None;
}

void WorldGenerator::LayOutRooms() {
    Level& start = *world.currentLevel;
    const Rect page{0, 0, float(world.worldWidth), float(world.worldHeight)};
    for (size_t i = 0; i < start.areEntrancesDisabled.size(); ++i)
        if (!page.Contains(start.GetEntranceTargetGridPosition(i))) start.areEntrancesDisabled[i] = true;

    for (attempts = 1;; ++attempts) {
        if (HasSpecialRooms()) PlaceSpecialRooms();
        Fill();
        if (TestReachability() || attempts == kMostAttempts) return;
        Log("Destroying the world...");
        DestroyLayout();
    }
}

// Removes all rooms but the start room, and takes back what the run has counted of their bosses.
void WorldGenerator::DestroyLayout() {
    GameData& profile = *GameData::FindInstance();
    std::vector<DamageSource>& bossesOfRun = profile.sessionData->generatedBosses;
    for (const Room& room : RoomsOnGrid()) {
        if (room == world.currentLevel) continue;
        RemoveLevelFromWorld(room);
        if (!room->HasBoss()) continue;
        --profile.heroStats[StatsNames::OnPagePlacedPortals];
        if (auto listed = std::ranges::find(bossesOfRun, room->chosenBoss); listed != bossesOfRun.end())
            bossesOfRun.erase(listed);
    }
}

// The order matters: packages avoid the sketch traps, and darkness avoids both these and some NPCs.
void WorldGenerator::FinishPage() {
    const bool isEpilogueStory = initialLevel.starts_with("W04") && NameHas(initialLevel, "Story");
    if (!IsComicBook() && !isEpilogueStory) RemoveEpilogueLevels();
    if (const Room& corner = world.levelsGrid.At(world.worldWidth - 1, 0); corner && IsComicBook())
        corner->isExitLevel = true;

    world.secretLevel = world.storyLevel = world.mrScrivoLevel = nullptr;
    if (HasSpecialRooms() && !world.isTutorial) CreateRoomsOffGrid();
    GenerateBenchmarkLevel();
    world.enteredEntranceWorldPosition = {-100, 0};
    world.isCheatedLevel = false;

    const bool hasHazards = IsComicBook() && !initialLevel.starts_with("W00_");
    if (hasHazards) PlaceSketchTrapLevel();
    GeneratePackages();
    if (hasHazards) PlaceDarkLevels();
}

void WorldGenerator::CreateGrid(int width, int height) {
    world.worldWidth = width;
    world.worldHeight = height;
    world.levelsGrid = {width, height};
    world.wasLevelFragmentVisited = {width, height};
    world.loadedWorldArea = 0;
}

const LevelDescription& WorldGenerator::FindDescription(std::string_view name) const {
    const auto found = std::ranges::find(world.levelDescriptions, name, &LevelDescription::name);
    if (found != world.levelDescriptions.end()) return *found;
    Log("You need to resave scene ", name);
    throw GameError(Join("the room catalogue has no room ", name));
}

WorldGenerator::Descriptions
WorldGenerator::PoolWhere(const std::function<bool(const LevelDescription&)>& isWanted) const {
    Descriptions wanted;
    for (const LevelDescription* description : currentWorldLevels)
        if (isWanted(*description)) wanted.push_back(description);
    return wanted;
}

// Makes a room that is not on the grid yet. The first one of a page is where the heroes begin.
WorldGenerator::Room WorldGenerator::CreateLevel(const LevelDescription& levelDescription, Vec2 gridPosition) {
    const Vec2 position =
        gridPosition * LevelDescription::LevelSegmentSize + levelDescription.size / 2 - levelDescription.center;
    const Room room = std::make_shared<Level>(levelDescription, position, gridPosition);
    if (!world.currentLevel) {
        world.currentLevel = room;
        room->isLeftTopLevel = true;
    }
    RollEntrances(*room);
    return room;
}

void WorldGenerator::RollEntrances(Level& level) {
    const size_t count = level.description.entrancesDirections.size();
    level.areEntrancesDisabled.resize(count);
    level.numAttemptsToMatchEntrance.assign(count, 0);
    for (size_t i = 0; i < count; ++i) level.areEntrancesDisabled[i] = Random(0, 2) == 1;
}

void WorldGenerator::AddLevelToWorld(const Room& level) {
    const int left = Round(level->gridPosition.x), bottom = Round(level->gridPosition.y);
    const int width = Round(level->gridSize.x), height = Round(level->gridSize.y);
    world.loadedWorldArea += width * height;
    for (int x = left; x < left + width; ++x)
        for (int y = bottom; y < bottom + height; ++y) world.levelsGrid.At(x, y) = level;
}

void WorldGenerator::RemoveLevelFromWorld(const Room& level) {
    world.loadedWorldArea -= Round(level->gridSize.x * level->gridSize.y);
    std::ranges::replace(world.levelsGrid.array2DAsList, level, Room());
}

std::vector<WorldGenerator::Room> WorldGenerator::RoomsOnGrid() const {
    std::vector<Room> rooms;
    for (const Room& room : world.levelsGrid.array2DAsList)
        if (room && std::ranges::find(rooms, room) == rooms.end()) rooms.push_back(room);
    return rooms;
}

WorldGenerator::Room WorldGenerator::RandomCell() const {
    return world.GetLevelFromGridPosition(RandomGridPosition());
}

Vec2 WorldGenerator::RandomGridPosition(int firstColumn) const {
    return {float(Random(firstColumn, world.worldWidth)), float(Random(0, world.worldHeight))};
}

bool WorldGenerator::IsComicBook() const {
    return world.worldIndex < kEpilogue;
}
