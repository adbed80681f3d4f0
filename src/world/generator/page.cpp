#include "common/current.h"
#include "core/run/session_data.h"
#include "engine/log.h"
#include "engine/random.h"
#include "world/generator/packages_of_page.h"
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

// Asks whether a room may fill the pages of the book whose rooms have that prefix. Those with a role don't: the
// generator places them by their names.
bool IsOrdinaryRoomOf(std::string_view bookPrefix, std::string_view name) {
    const bool hasRole = name.ends_with('_') || name.starts_with("W00_") ||
                         NameHasAny(name, {"_Room_11_00", "_Room_12_00", "Challenge", "Story"});
    if (hasRole) return false;
    const bool isNameOfFile = NameHas(name, ".yaml"); // a mistake in the catalogue
    if (isNameOfFile) LogError("Level descriptions contains scene ", name);
    return !isNameOfFile && name.starts_with(bookPrefix);
}

// Called when a boss's room is taken off the page again: undoes what GenerateBoss has noted. He no longer counts as
// somebody whom this run has had, so he may still come later.
void TakeBackBoss(DamageSource boss) {
    --PackagesOfPage(); // the one that he would have left
    std::vector<DamageSource>& bossesOfRun = SessionData::FindInstance()->generatedBosses;
    const auto listed = std::ranges::find(bossesOfRun, boss);
    if (listed != bossesOfRun.end()) bossesOfRun.erase(listed);
}
}

// Builds a page. Two things must be set before: initialLevel, the name of its first room, which also decides the book;
// and World::worldSubIndex, which page of the book it is.
void WorldGenerator::Generate() {
    PackagesOfPage() = 0;
    TakeBookFromStartRoom(); // first: all that follows depends on the book
    const bool isMainBossPage = initialLevel != kTutorialStart && world.worldSubIndex == kMainBossPage;
    if (isMainBossPage)
        GenerateMainBossWorld(); // which has only one room
    else
        GenerateFilledPage();
}

// Builds a page of many rooms: the first, and around it others from a pool. Each step needs what the last has made.
void WorldGenerator::GenerateFilledPage() {
    world.isTutorial = initialLevel == kTutorialStart;
    if (initialLevel.empty()) initialLevel = Scenes::Active().name; // the open room is the first one
    CreateEmptyPage();
    if (world.isTutorial) GenerateTutorial(); // its rooms have fixed places
    CollectPool();
    PlaceFirstRoom();
    LayOutRooms(); // around the first one
    FinishPage();
    world.isCheatedLevel = false; // a developer tries a boss out on one page only
}

// Takes the book from the beginning of the room's name. Lessons, and names without one, leave the book as it is set.
void WorldGenerator::TakeBookFromStartRoom() const {
    for (int book = 0; book <= kEpilogue; ++book)
        if (initialLevel.starts_with(WorldPrefix(book))) world.worldIndex = book;
}

// The tutorial is a row of rooms, and the epilogue one large page.
void WorldGenerator::CreateEmptyPage() {
    if (world.isTutorial)
        CreateGrid(15, 1);
    else if (IsComicBook())
        CreateGrid(6, 4);
    else
        CreateGrid(14, 9);
}

// Puts the rooms of the tutorial onto the page, with all their openings open. The first one is missing: PlaceFirstRoom
// adds it, as on every page.
void WorldGenerator::GenerateTutorial() {
    for (const auto& [name, column] : kTutorialRoomsByColumn) {
        const Room room = CreateLevel(FindDescription(name), {float(column), 0});
        room->OpenAllEntrances();
        AddLevelToWorld(room);
    }
    GenerateBenchmarkLevel(); // for developers; FinishPage makes these rooms once more
}

// Places the room in which the heroes begin. A developer who wants to try a boss out begins in his arena.
void WorldGenerator::PlaceFirstRoom() {
    constexpr Vec2 kNowhere{-100, 0};
    world.enteredEntranceWorldPosition = kNowhere; // the heroes come into it through no opening
    const bool beginsWithBoss = world.isCheatedLevel && !world.isTutorial;
    if (beginsWithBoss)
        GenerateCheatBossWorld(initialLevel, world.cheatedChosenBoss);
    else
        PlaceStartRoom();
}

// Lets the page begin in a boss's arena, for a developer who tries him out. The rest of the page is filled as usual.
void WorldGenerator::GenerateCheatBossWorld(const std::string& levelName, DamageSource bossSource) {
    const Room arena = CreateAtTopLeft(levelName);
    arena->chosenBoss = bossSource;
    arena->isMainBossLevel = NameHas(levelName, "Main"); // which the arenas of all main bosses have in their names
    BeginIn(arena);
    AddLevelToWorld(arena);
}

WorldGenerator::Room WorldGenerator::CreateAtTopLeft(std::string_view name) {
    const LevelDescription& description = FindDescription(name);
    return CreateLevel(description, {0, float(world.worldHeight) - description.RoundedSize().y});
}

// Collects the pool from which the page is filled: the ordinary rooms of this book, each with its chance.
void WorldGenerator::CollectPool() {
    currentWorldLevels.clear();
    chancesInFill.clear();
    const std::string prefix = WorldPrefix(world.worldIndex);
    for (const LevelDescription& description : world.levelDescriptions) {
        if (!IsOrdinaryRoomOf(prefix, description.name)) continue;
        currentWorldLevels.push_back(&description);
        chancesInFill.push_back(ChanceInFill(description));
    }
}

// Puts the room in which the heroes usually begin on the page, and decides who waits there.
void WorldGenerator::PlaceStartRoom() {
    const Vec2 middle{float(world.worldWidth / 2), float(world.worldHeight / 2)};
    const Room start =
        IsComicBook() ? CreateAtTopLeft(initialLevel) : CreateLevel(FindDescription(initialLevel), middle);
    start->forceNoEnemies = true;
    world.initialLvl = start;
    BeginIn(start);
    AddLevelToWorld(start);
    GenerateFirstRoomNpc(); // into World::initialLvl
}

// The heroes come into this room first. From now on the generator finds it as the current one.
void WorldGenerator::BeginIn(const Room& room) const {
    world.currentLevel = room;
    room->isLeftTopLevel = true;
}

// Fills the page around the start room, anew until all rooms are connected. The hundredth attempt stays as it is.
void WorldGenerator::LayOutRooms() {
    const Room startRoom = world.currentLevel;
    CloseEntrancesOffPage(*startRoom);
    for (attempts = 1;; ++attempts) {
        if (HasSpecialRooms()) PlaceSpecialRooms();
        Fill();
        const bool isConnected = TestReachability(); // which opens more entrances where that is enough
        if (isConnected || attempts == kMostAttempts) return;
        Log("Destroying the world...");
        DestroyLayout(); // all but the start room
    }
}

void WorldGenerator::CloseEntrancesOffPage(Level& room) const {
    const Rect page{0, 0, float(world.worldWidth), float(world.worldHeight)};
    for (int i = 0; i < int(room.areEntrancesDisabled.size()); ++i)
        if (!page.Contains(room.GetEntranceTargetGridPosition(i))) room.areEntrancesDisabled[i] = true;
}

// Empties the page for another attempt: only the start room stays.
void WorldGenerator::DestroyLayout() {
    const Room startRoom = world.currentLevel;
    for (const Room& room : world.RoomsOfGrid()) {
        if (room == startRoom) continue;
        RemoveLevelFromWorld(room);
        if (room->HasBoss()) TakeBackBoss(room->chosenBoss);
    }
}

// Called when every cell of the page has its room. Adds what is still missing before the heroes can come.
void WorldGenerator::FinishPage() {
    const bool isStoryTriedOut = NameHas(initialLevel, "Story"); // only a developer begins in such a room
    if (IsComicBook())
        MarkExit();
    else if (!isStoryTriedOut)
        RemoveEpilogueLevels(); // those that lead neither to a boss nor into a side branch
    RenewRoomsOffGrid();
    FurnishRooms(); // with packages, traps and darkness
}

// The rooms outside the grid that the page before had go in any case, also if this one gets none.
void WorldGenerator::RenewRoomsOffGrid() {
    world.secretLevel = world.storyLevel = world.mrScrivoLevel = nullptr;
    if (HasSpecialRooms() && !world.isTutorial) CreateRoomsOffGrid();
    GenerateBenchmarkLevel(); // for developers alone
}

// A comic's page is left at the bottom right.
void WorldGenerator::MarkExit() const {
    const Room& bottomRight = world.levelsGrid.At(world.worldWidth - 1, 0);
    if (bottomRight) bottomRight->isExitLevel = true;
}

// Deals out sketch traps, then packages, which avoid these, and then darkness, which avoids both and some NPCs.
void WorldGenerator::FurnishRooms() {
    const bool hasHazards = IsComicBook() && !initialLevel.starts_with("W00_"); // which are lessons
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

// Looks a room up in the catalogue. Throws if it isn't there.
const LevelDescription& WorldGenerator::FindDescription(std::string_view name) const {
    const auto found = std::ranges::find(world.levelDescriptions, name, &LevelDescription::name);
    if (found != world.levelDescriptions.end()) return *found;
    Log("You need to resave scene ", name);
    throw GameError(Join("the room catalogue has no room ", name));
}

// Returns those rooms of the pool that are wanted.
auto WorldGenerator::PoolWhere(const std::function<bool(const LevelDescription&)>& isWanted) const -> Descriptions {
    Descriptions wanted;
    for (const LevelDescription* description : currentWorldLevels)
        if (isWanted(*description)) wanted.push_back(description);
    return wanted;
}

// Makes a room for that cell, with random entrances. It comes onto the page only by AddLevelToWorld.
WorldGenerator::Room WorldGenerator::CreateLevel(const LevelDescription& levelDescription, Vec2 gridPosition) {
    const Vec2 middle = gridPosition * LevelDescription::LevelSegmentSize + levelDescription.size / 2; // on the page
    const Vec2 originOfScene = middle - levelDescription.center;
    const Room room = std::make_shared<Level>(levelDescription, originOfScene, gridPosition);
    RollEntrances(*room);
    return room;
}

// Opens each entrance of the room by chance, so that the same room can fit between other neighbours.
void WorldGenerator::RollEntrances(Level& level) {
    const size_t count = level.description.entrancesDirections.size();
    level.areEntrancesDisabled.resize(count);
    level.numAttemptsToMatchEntrance.assign(count, 0);
    for (size_t i = 0; i < count; ++i) level.areEntrancesDisabled[i] = Random(0, 2) == 1;
}

// Writes the room into each cell that it covers.
void WorldGenerator::AddLevelToWorld(const Room& level) {
    const int left = Round(level->gridPosition.x), bottom = Round(level->gridPosition.y);
    const int width = Round(level->gridSize.x), height = Round(level->gridSize.y);
    world.loadedWorldArea += width * height;
    for (int x = left; x < left + width; ++x)
        for (int y = bottom; y < bottom + height; ++y) world.levelsGrid.At(x, y) = level;
}

// Empties the cells that the room covers.
void WorldGenerator::RemoveLevelFromWorld(const Room& level) {
    world.loadedWorldArea -= Round(level->gridSize.x * level->gridSize.y);
    std::ranges::replace(world.levelsGrid.array2DAsList, level, Room());
}

// Returns the room of a random cell; none if that is empty.
WorldGenerator::Room WorldGenerator::RandomCell() const {
    return world.GetLevelFromGridPosition(RandomGridPosition());
}

Vec2 WorldGenerator::RandomGridPosition(int firstColumn) const {
    return {float(Random(firstColumn, world.worldWidth)), float(Random(0, world.worldHeight))};
}

bool WorldGenerator::IsComicBook() const {
    return world.worldIndex < kEpilogue;
}
