#include "common/current.h"
#include "engine/log.h"
#include "engine/random.h"
#include "world/generator/room_names.h"
#include "world/world.h"
#include "world/world_generator.h"

namespace {
constexpr int kScatteredTries = 1000, kTriesForACell = 50000;
constexpr size_t kPoolOfFewRooms = 40; // from a pool of no more than these, rooms of one family may be neighbours
constexpr int kEnoughForEpilogue = 44; // cells; side branches are kept until the page has more
constexpr int kMostSideBranches = 50;
constexpr float kEntrancesMeet = 0.1f; // cells between two entrances that face each other

// The chance that the fill tries a room that it has drawn. Small rooms fit everywhere: without this a page would have
// hardly any large ones.
struct ShapeChance {
    std::string_view kind;
    float usual, inTrailer;
    bool inEpilogueOnly = false;
};
constexpr ShapeChance kShapeChances[] = {
    {"Room_11", 0.021f, 0.004f}, {"Room_12", 0.041f, 0.004f},     {"Room_21", 0.05f, 0.13f},      {"Room_32", 0, 0},
    {"Room_22", 0, 0},           {"Room_13", 0.21f, 0.11f, true}, {"Room_31", 0.21f, 0.11f, true}};

struct CellBox {
    int left, bottom, right, top; // right and top lie just outside
    CellBox(Vec2 position, Vec2 size)
        : left(Round(position.x)), bottom(Round(position.y)), right(left + Round(size.x)), top(bottom + Round(size.y)) {
    }
};

bool LeadsOffPage(const CellBox& room, Direction side, const World& world) {
    switch (side) {
    case Direction::Up: return room.top == world.worldHeight;
    case Direction::Down: return room.bottom == 0;
    case Direction::Left: return room.left == 0;
    case Direction::Right: return room.right == world.worldWidth;
    default: return false;
    }
}

// Opens this entrance of the room, and the one that faces it in the next room. Returns false if the next room has none
// there that is still closed.
bool OpenPair(Level& room, int entrance, Level& next) {
    for (int facing = 0; facing < int(next.areEntrancesDisabled.size()); ++facing) {
        const Vec2 gap = next.entrancesCastOntoGridPositions[facing] - room.entrancesCastOntoGridPositions[entrance];
        const bool canBeOpened = gap.Length() < kEntrancesMeet && next.areEntrancesDisabled[facing];
        if (!canBeOpened) continue;
        next.areEntrancesDisabled[facing] = false;
        room.areEntrancesDisabled[entrance] = false;
        return true;
    }
    return false;
}

// The epilogue's page is thinned out. This marks the room, and all on the way to it, as rooms that stay. The search
// from the start room has noted in each room from which one it came, so the way is followed backward.
void KeepWayTo(Level* room) {
    for (; room; room = room->reachabilityPath) room->isImportantInEpilogue = true;
}

int CountKeptCells(const World& world) {
    return int(std::ranges::count_if(world.levelsGrid.array2DAsList,
                                     [](const World::Room& room) { return room && room->isImportantInEpilogue; }));
}

// One attempt to fit a new room beside one of the page. Both must agree. An entrance that would meet a wall counts the
// failure, and is walled up after a thousand.
bool TryToAlign(Level& neighbour, Level& newRoom, bool checkFamily) {
    // The neighbour is asked first, because its count matters more: it stays, while the new room may be given up.
    if (!neighbour.AlignsWith(newRoom, checkFamily)) return false;
    return newRoom.AlignsWith(neighbour, checkFamily);
}

bool RollsChance(float chance) {
    return chance > 0 && Random(0.f, 1.f) <= chance;
}
}

// Fills the page with ordinary rooms. First some are scattered, while large ones have space; then every gap is closed.
void WorldGenerator::Fill() {
    for (int i = 0; i < kScatteredTries; ++i) {
        const int evenColumn = 2 * Random(0, world.worldWidth / 2);
        const int row = Random(0, world.worldHeight);
        GenerateLevel(evenColumn, row, /*maxAttempts=*/1);
    }
    for (int x = 0; x < world.worldWidth; ++x)
        for (int y = 0; y < world.worldHeight; ++y) {
            const bool isFilled = GenerateLevel(x, y, kTriesForACell);
            if (!isFilled) Log("Unable to generate room ", x, "/", y); // a page with a gap is laid out anew
        }
}

// Returns the chance with which the fill tries a room that it has drawn. It depends on the room's shape, which is a
// part of its name. Arenas and rooms for a challenge never just fill a page.
float WorldGenerator::ChanceInFill(const LevelDescription& description) const {
    const bool isArena = !description.bosses.empty();
    const bool isForChallenge = NameHasAny(description.name, {kChaosRoom, kComboArena, kSpeedCourse});
    if (isArena || isForChallenge) return 0;
    float chance = 1;
    for (const ShapeChance& shape : kShapeChances) {
        const bool applies = NameHas(description.name, shape.kind) && !(shape.inEpilogueOnly && IsComicBook());
        if (applies) chance *= IsTrailerBuild() ? shape.inTrailer : shape.usual;
    }
    return chance;
}

// Makes sure that a room stands in this cell of the page. If none does, this tries random rooms of the pool there,
// until one fits. Returns false when the attempts run out, which leaves the cell empty.
bool WorldGenerator::GenerateLevel(int iX, int iY, int maxAttempts) {
    const bool isFilledAlready = bool(world.levelsGrid.At(iX, iY));
    if (isFilledAlready) return true;
    if (currentWorldLevels.empty()) throw GameError(Join("the catalogue has no rooms for book ", world.worldIndex + 1));

    const Vec2 cell{float(iX), float(iY)};
    std::vector<Room> triedRooms(currentWorldLevels.size()); // one for each of the pool, made when it is first tried
    for (int tries = 0; tries < maxAttempts; ++tries) {
        const int drawn = Random(0, int(currentWorldLevels.size()));
        const bool fits = TryRoomOfPool(drawn, cell, triedRooms[drawn]);
        if (!fits) continue;
        AddLevelToWorld(triedRooms[drawn]);
        return true;
    }
    return false;
}

// Tries a room of the pool out in this cell. `room` is empty at first, and keeps it for the next try in the same cell,
// which only differs in its entrances.
bool WorldGenerator::TryRoomOfPool(int numberInPool, Vec2 cell, Room& room) {
    const LevelDescription& description = *currentWorldLevels[numberInPool];
    // Most tries fail, so the cheap tests come first.
    if (!RollsChance(chancesInFill[numberInPool]) || !AreCellsFree(cell, description.RoundedSize())) return false;
    if (room)
        RollEntrances(*room);
    else
        room = CreateLevel(description, cell);
    return CanLevelBePlaced(*room);
}

// Puts the first candidate that fits on the grid and returns it; none when the tries run out.
WorldGenerator::Room WorldGenerator::PlaceWhereItFits(int tries, const std::function<Room()>& makeCandidate) {
    for (int i = 0; i < tries; ++i) {
        const Room room = makeCandidate();
        if (!CanLevelBePlaced(*room)) continue;
        AddLevelToWorld(room);
        return room;
    }
    return nullptr;
}

// Returns false also when a part of the room would lie off the page.
bool WorldGenerator::AreCellsFree(Vec2 gridPosition, Vec2 gridSize) const {
    const CellBox box(gridPosition, gridSize);
    for (int x = box.left; x < box.right; ++x)
        for (int y = box.bottom; y < box.top; ++y) {
            const bool isFree = world.levelsGrid.Has(x, y) && !world.levelsGrid.At(x, y);
            if (!isFree) return false;
        }
    return true;
}

// Returns whether the room's open entrances suit the place where it lies on the page. None may lead off the page,
// except for the exit: the room in the bottom right corner must have that.
bool WorldGenerator::RespectsPageEdges(const Level& level) const {
    const CellBox box(level.gridPosition, level.gridSize);
    const Vec2 behindExit{float(world.worldWidth) + 0.5f, 0.5f};
    bool hasExit = false;
    for (int i = 0; i < int(level.areEntrancesDisabled.size()); ++i) {
        if (level.areEntrancesDisabled[i]) continue;
        if (!LeadsOffPage(box, level.description.entrancesDirections[i], world)) continue;
        const bool isExit = IsComicBook() && level.GetEntranceTargetGridPosition(i) == behindExit;
        if (!isExit) return false;
        hasExit = true;
    }
    const bool needsExit = IsComicBook() && box.bottom == 0 && box.right == world.worldWidth;
    return hasExit || !needsExit;
}

// Tries the room out where it is to stand, and returns whether it fits there.
bool WorldGenerator::CanLevelBePlaced(Level& level) {
    return AreCellsFree(level.gridPosition, level.gridSize) && RespectsPageEdges(level) && TryBesideNeighbours(level);
}

// One attempt to fit the room between those that stand around its place. It fails at the first one whose open entrances
// don't meet those of the room. Failures are counted, and an entrance with a thousand of them is walled up: else there
// might be gaps that no room can fill.
bool WorldGenerator::TryBesideNeighbours(Level& level) {
    const CellBox box(level.gridPosition, level.gridSize);
    const int above = box.top, below = box.bottom - 1, rightOfIt = box.right, leftOfIt = box.left - 1;
    for (int x = box.left; x < box.right; ++x)
        if (!AlignsWithNeighbor(level, x, above) || !AlignsWithNeighbor(level, x, below)) return false;
    for (int y = box.bottom; y < box.top; ++y)
        if (!AlignsWithNeighbor(level, rightOfIt, y) || !AlignsWithNeighbor(level, leftOfIt, y)) return false;
    return true;
}

// Returns whether the room fits to the one that stands in this cell, if there is any. Rooms of one family look alike,
// and don't stand side by side if there are enough others.
bool WorldGenerator::AlignsWithNeighbor(Level& level, int gridX, int gridY) {
    const bool isNeighbourThere = world.levelsGrid.Has(gridX, gridY) && world.levelsGrid.At(gridX, gridY);
    const bool checkFamily = currentWorldLevels.size() > kPoolOfFewRooms;
    return !isNeighbourThere || TryToAlign(*world.levelsGrid.At(gridX, gridY), level, checkFamily);
}

// Returns the room to which an entrance leads; none if the entrance is closed.
WorldGenerator::Room WorldGenerator::RoomBehind(const Level& level, int entrance) const {
    if (level.areEntrancesDisabled[entrance]) return nullptr;
    return world.GetLevelFromGridPosition(level.GetEntranceTargetGridPosition(entrance));
}

// Asks about the last call of Spread, which leaves its number in each room that it reaches.
bool WorldGenerator::HasLastSearchReached(const Level& room) const {
    return room.isReachable == reachabilitySearchID;
}

// Returns the rooms that can be reached by open entrances, nearest first. Each notes that, and from which room.
std::vector<WorldGenerator::Room> WorldGenerator::Spread(const Room& from,
                                                         const std::function<bool(const Level&)>& mayEnter) {
    ++reachabilitySearchID;
    from->isReachable = reachabilitySearchID;
    from->reachabilityPath = nullptr; // all ways begin here
    std::vector<Room> reached{from};
    for (size_t next = 0; next < reached.size(); ++next) { // the list grows meanwhile
        const Room room = reached[next];
        for (int i = 0; i < int(room->areEntrancesDisabled.size()); ++i) {
            const Room behind = RoomBehind(*room, i);
            if (!behind || HasLastSearchReached(*behind)) continue;
            if (mayEnter && !mayEnter(*behind)) continue;
            behind->isReachable = reachabilitySearchID;
            behind->reachabilityPath = room.get();
            reached.push_back(behind);
        }
    }
    return reached;
}

// Returns whether the heroes can get everywhere on the page: it has no gap, and all its rooms are connected, or can be.
bool WorldGenerator::TestReachability() {
    const std::vector<Room>& cells = world.levelsGrid.array2DAsList;
    const bool hasGap = std::ranges::find(cells, nullptr) != cells.end();
    return !hasGap && ConnectRooms();
}

// Opens closed entrances until every room of the page can be reached from the first one. Returns false if some can't,
// and no further entrance would help.
bool WorldGenerator::ConnectRooms() {
    while (const Room cutOff = SearchForCutOffRoom()) {
        const bool hasOpenedWay = TryOpenLevel(); // into any room that this search hasn't reached
        if (hasOpenedWay) continue;
        LogWarning("Unable to reach level ", cutOff->description.name);
        return false;
    }
    return true;
}

// Searches the whole page from its first room on. Returns a room to which no way leads; none if all can be reached.
WorldGenerator::Room WorldGenerator::SearchForCutOffRoom() {
    Spread(/*from=*/world.currentLevel); // marks the rooms that it reaches, also for TryOpenLevel
    for (const Room& room : world.levelsGrid.array2DAsList)
        if (!HasLastSearchReached(*room)) return room;
    return nullptr;
}

// Called when the search from the first room didn't reach all others. Opens an entrance between one that it reached and
// a random one that it didn't. Returns false if no such entrance can be opened.
bool WorldGenerator::TryOpenLevel() {
    std::vector<Level*> candidates = ListCutOffNeighbours();
    while (!candidates.empty()) {
        const auto drawn = candidates.begin() + Random(0, int(candidates.size()));
        Level& cutOff = **drawn;
        candidates.erase(drawn);
        const bool isNowConnected = OpenWayInto(cutOff);
        if (isNowConnected) return true;
    }
    return false;
}

// Opens an entrance between this room and any neighbour that the last search reached. Returns false if none can be.
bool WorldGenerator::OpenWayInto(Level& cutOff) const {
    for (int i = 0; i < int(cutOff.areEntrancesDisabled.size()); ++i) {
        const Room next = world.GetLevelFromWorldPosition(cutOff.GetEntranceTargetWorldPosition(i));
        if (!next || !HasLastSearchReached(*next)) continue;
        const bool hasOpened = OpenPair(cutOff, i, *next);
        if (hasOpened) return true;
    }
    return false;
}

// Lists the rooms that the last search didn't reach, though they have an entrance to one that it did. A large room is
// there several times, once for each such entrance and each of its cells. So it is drawn more often.
std::vector<Level*> WorldGenerator::ListCutOffNeighbours() const {
    std::vector<Level*> found;
    for (const Room& room : world.levelsGrid.array2DAsList) {
        if (HasLastSearchReached(*room)) continue;
        for (int i = 0; i < int(room->areEntrancesDisabled.size()); ++i) {
            const Room next = world.GetLevelFromGridPosition(room->GetEntranceTargetGridPosition(i));
            if (next && HasLastSearchReached(*next)) found.push_back(room.get());
        }
    }
    return found;
}

// Thins out the epilogue's full page. Only the ways from the start to the bosses stay, and some side branches.
void WorldGenerator::RemoveEpilogueLevels() {
    MarkRoomsThatStay(); // by isImportantInEpilogue
    const std::vector<Room> rooms = world.RoomsOfGrid();
    for (const Room& room : rooms) CloseEntrancesToRemoved(*room); // while the page still tells where they lead
    for (const Room& room : rooms)
        if (!room->isImportantInEpilogue) RemoveLevelFromWorld(room);
}

// Marks the rooms on the ways from the start to the bosses, and those of some side branches.
void WorldGenerator::MarkRoomsThatStay() {
    Spread(world.currentLevel); // finds the way from the start to each room, which KeepWayTo follows back
    KeepWayTo(world.currentLevel.get());
    for (const Room& room : world.RoomsOfGrid())
        if (room->HasBoss()) KeepWayTo(room.get());
    KeepSideBranches();
}

// Keeps ways from the start to random rooms at the bottom and right edge, in turns, until the page is large enough.
void WorldGenerator::KeepSideBranches() {
    for (int branch = 0; branch < kMostSideBranches; ++branch) {
        if (CountKeptCells(world) > kEnoughForEpilogue) return;
        const bool isAtRightEdge = branch % 2 == 1;
        const Room end = DrawEndOfBranch(isAtRightEdge);
        Log("Adding important level, area ", CountKeptCells(world));
        KeepWayTo(end.get());
    }
    LogWarning("Too many dead end iterations"); // the page is only smaller
}

// Draws a room at the page's right edge or its bottom, but no boss's room, since the ways there are kept already.
WorldGenerator::Room WorldGenerator::DrawEndOfBranch(bool isAtRightEdge) const {
    while (true) {
        const int column = isAtRightEdge ? world.worldWidth - 1 : Random(0, world.worldWidth);
        const int row = isAtRightEdge ? Random(0, world.worldHeight) : 0;
        const Room& drawn = world.levelsGrid.At(column, row);
        const bool isOfBoss = drawn && drawn->HasBoss();
        if (!isOfBoss) return drawn;
    }
}

// Called before the epilogue's page is thinned out. Closes the ways into rooms that aren't marked to stay.
void WorldGenerator::CloseEntrancesToRemoved(Level& room) const {
    for (int i = 0; i < int(room.areEntrancesDisabled.size()); ++i) {
        const Room behind = RoomBehind(room, i);
        if (behind && !behind->isImportantInEpilogue) room.areEntrancesDisabled[i] = true;
    }
}

// Called when the page has lost a room. Returns whether heroes in this one can still finish the page. A comic's page is
// finished in the room at its bottom right. In the epilogue the bosses are anywhere, so every room must be within
// reach.
bool WorldGenerator::CanBeFinishedFrom(const Room& room) {
    const std::vector<Room> reached = Spread(room);
    if (!IsComicBook()) return reached.size() == world.RoomsOfGrid().size();
    const Room& lastRoom = world.levelsGrid.At(world.worldWidth - 1, 0);
    return std::ranges::find(reached, lastRoom) != reached.end();
}

// Returns true when the heroes have visited every room within two steps of theirs.
bool WorldGenerator::IsPlayerInADeadEnd() const {
    const Level& here = *world.currentLevel;
    if (HasUnvisitedNeighbour(here)) return false;
    for (int i = 0; i < int(here.areEntrancesDisabled.size()); ++i) {
        const Room next = RoomBehind(here, i);
        if (next && HasUnvisitedNeighbour(*next)) return false;
    }
    return true;
}

bool WorldGenerator::HasUnvisitedNeighbour(const Level& room) const {
    for (int i = 0; i < int(room.areEntrancesDisabled.size()); ++i) {
        const Room next = RoomBehind(room, i);
        if (next && next != world.currentLevel && !next->wasVisited) return true;
    }
    return false;
}
