#include "common/current.h"
#include "engine/log.h"
#include "engine/random.h"
#include "world/generator/room_names.h"
#include "world/world.h"
#include "world/world_generator.h"

namespace {
constexpr int kScatteredTries = 1000, kTriesForACell = 50000;
constexpr size_t kPoolOfFewRooms = 40; // from a pool of no more than these, rooms of one family may be neighbours
constexpr int kEpilogueArea = 44;      // cells; the epilogue gets side branches until it has more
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

// Part of RemoveEpilogueLevels, which has searched from the start room by Spread. Marks this room and those on the way
// to it as rooms that stay. Returns how many cells that adds.
int KeepWayTo(Level* room) {
    int cells = 0;
    while (room && !room->isImportantInEpilogue) { // from a room that is kept already, the rest of the way is, too
        room->isImportantInEpilogue = true;
        cells += Round(room->gridSize.x * room->gridSize.y);
        room = room->reachabilityPath; // Spread has noted from where it came
    }
    return cells;
}
}

// Fills the page with ordinary rooms. Some are scattered first, while there is space for large ones; then every gap is
// closed, cell by cell.
void WorldGenerator::Fill() {
    for (int i = 0; i < kScatteredTries; ++i) {
        const int evenColumn = 2 * Random(0, world.worldWidth / 2);
        const int row = Random(0, world.worldHeight);
        GenerateLevel(evenColumn, row, 1);
    }
    for (int x = 0; x < world.worldWidth; ++x)
        for (int y = 0; y < world.worldHeight; ++y) {
            const bool isFilled = GenerateLevel(x, y, kTriesForACell);
            if (!isFilled) Log("Unable to generate room ", x, "/", y);
        }
}

// Returns the chance with which the fill tries such a room when it has drawn it. Some rooms are placed by other rules.
float WorldGenerator::ChanceInFill(const LevelDescription& description) const {
    const bool hasRole =
        !description.bosses.empty() || NameHasAny(description.name, {kChaosRoom, kComboArena, kSpeedCourse});
    if (hasRole) return 0;
    float chance = 1;
    for (const ShapeChance& shape : kShapeChances) {
        const bool applies = NameHas(description.name, shape.kind) && !(shape.inEpilogueOnly && IsComicBook());
        if (applies) chance *= IsTrailerBuild() ? shape.inTrailer : shape.usual;
    }
    return chance;
}

// Fills a cell of the page, unless a room stands there already: tries random rooms of the pool until one fits. Returns
// whether the cell is filled, by whichever room.
bool WorldGenerator::GenerateLevel(int iX, int iY, int maxAttempts) {
    const bool isFilledAlready = bool(world.levelsGrid.At(iX, iY));
    if (isFilledAlready) return true;
    if (currentWorldLevels.empty()) throw GameError(Join("the catalogue has no rooms for book ", world.worldIndex + 1));

    std::vector<Room> madeForCell(currentWorldLevels.size()); // one for each of the pool, made when it is first tried
    for (int tries = 0; tries < maxAttempts; ++tries) {
        const int drawn = Random(0, int(currentWorldLevels.size()));
        if (TryInCell({float(iX), float(iY)}, drawn, madeForCell[drawn])) return true;
    }
    return false;
}

// Part of GenerateLevel: tries to put that room of the pool into this cell. Most tries fail, so the cheap tests come
// first. `made` keeps the room between the tries in one cell: the first one makes it, and further ones only roll its
// entrances anew.
bool WorldGenerator::TryInCell(Vec2 gridPosition, int indexInPool, Room& made) {
    const LevelDescription& description = *currentWorldLevels[indexInPool];
    const float chance = chancesInFill[indexInPool];
    if (chance <= 0) return false;
    const bool isTried = Random(0.f, 1.f) <= chance;
    if (!isTried) return false;
    if (!AreCellsFree(gridPosition, description.RoundedSize())) return false;

    if (made)
        RollEntrances(*made);
    else
        made = CreateLevel(description, gridPosition);
    if (!CanLevelBePlaced(*made)) return false;
    AddLevelToWorld(made);
    return true;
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

// Tries the room out where it is to stand. Returns whether it fits: its cells are free, and each open entrance leads to
// an open one of the neighbour, and back.
//
// This is more than a question, because each trial wears entrances down. Every room counts how often one of its own
// didn't fit, and walls it up after a thousand times. So a gap that no room could fill becomes one that can be filled.
bool WorldGenerator::CanLevelBePlaced(Level& level) {
    if (!AreCellsFree(level.gridPosition, level.gridSize) || !RespectsPageEdges(level)) return false;
    const CellBox box(level.gridPosition, level.gridSize);
    const int above = box.top, below = box.bottom - 1, rightOfIt = box.right, leftOfIt = box.left - 1;
    for (int x = box.left; x < box.right; ++x)
        if (!AlignsWithNeighbor(level, x, above) || !AlignsWithNeighbor(level, x, below)) return false;
    for (int y = box.bottom; y < box.top; ++y)
        if (!AlignsWithNeighbor(level, rightOfIt, y) || !AlignsWithNeighbor(level, leftOfIt, y)) return false;
    return true;
}

// Part of CanLevelBePlaced: tries the room out beside the one that stands in this cell, if there is any.
// Level::AlignsWith compares the entrances of the room that is asked, and counts the one that didn't fit.
bool WorldGenerator::AlignsWithNeighbor(Level& level, int gridX, int gridY) {
    if (!world.levelsGrid.Has(gridX, gridY)) return true;
    const Room& neighbour = world.levelsGrid.At(gridX, gridY);
    if (!neighbour) return true;
    // Rooms of one family look alike, and don't stand side by side if there are enough others.
    const bool checkFamily = currentWorldLevels.size() > kPoolOfFewRooms;
    // The neighbour is asked first, so that it counts in any case: it stays, while the new room is one of many that are
    // tried.
    const bool fitsForNeighbour = neighbour->AlignsWith(level, checkFamily);
    return fitsForNeighbour && level.AlignsWith(*neighbour, checkFamily);
}

// Returns the room to which an entrance leads; none if the entrance is closed.
WorldGenerator::Room WorldGenerator::RoomBehind(const Level& level, int entrance) const {
    if (level.areEntrancesDisabled[entrance]) return nullptr;
    return world.GetLevelFromGridPosition(level.GetEntranceTargetGridPosition(entrance));
}

// Asks about the last search.
bool WorldGenerator::WasReached(const Level& room) const {
    return room.isReachable == reachabilitySearchID;
}

// Returns the rooms that can be reached through open entrances, nearest first. Each remembers that this search got
// there, and from which room.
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
            if (!behind || WasReached(*behind)) continue;
            if (mayEnter && !mayEnter(*behind)) continue;
            behind->isReachable = reachabilitySearchID;
            behind->reachabilityPath = room.get();
            reached.push_back(behind);
        }
    }
    return reached;
}

// Connects the page's rooms: opens one entrance after the other until every room can be reached from the first one.
// Returns false if that isn't possible, or if the page has a gap: then it is laid out anew.
bool WorldGenerator::TestReachability() {
    const std::vector<Room>& cells = world.levelsGrid.array2DAsList;
    const bool hasGap = std::ranges::find(cells, nullptr) != cells.end();
    if (hasGap) return false;
    while (true) {
        Spread(world.currentLevel); // marks the rooms that WasReached and TryOpenLevel ask about
        const auto cutOff = std::ranges::find_if(cells, [&](const Room& room) { return !WasReached(*room); });
        const bool isConnected = cutOff == cells.end();
        if (isConnected) return true;

        const bool hasOpenedWay = TryOpenLevel();
        if (!hasOpenedWay) {
            LogWarning("Unable to reach level ", (*cutOff)->description.name);
            return false;
        }
    }
}

// Part of TestReachability, which has just searched from the first room by Spread. Opens a way into a random room that
// the search didn't reach, from one that it did. Returns false if no such way can be opened.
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

// Opens an entrance between this room and any neighbour that the last search reached. Returns false if it has none that
// can be opened.
bool WorldGenerator::OpenWayInto(Level& cutOff) const {
    for (int i = 0; i < int(cutOff.areEntrancesDisabled.size()); ++i) {
        const Room next = world.GetLevelFromWorldPosition(cutOff.GetEntranceTargetWorldPosition(i));
        if (!next || !WasReached(*next)) continue;
        const bool hasOpened = OpenPair(cutOff, i, *next);
        if (hasOpened) return true;
    }
    return false;
}

// Part of TryOpenLevel, which draws one of these: the rooms that the last search didn't reach, though they have an
// entrance to one that it did. A room is listed once for each such entrance and for each of its cells, so large rooms
// are drawn more often.
std::vector<Level*> WorldGenerator::ListCutOffNeighbours() const {
    std::vector<Level*> found;
    for (const Room& room : world.levelsGrid.array2DAsList) {
        if (WasReached(*room)) continue;
        for (int i = 0; i < int(room->areEntrancesDisabled.size()); ++i) {
            const Room next = world.GetLevelFromGridPosition(room->GetEntranceTargetGridPosition(i));
            if (next && WasReached(*next)) found.push_back(room.get());
        }
    }
    return found;
}

// Thins the epilogue's page out, on which every cell is filled. What stays are the ways from the start to the bosses,
// and some side branches. KeepWayTo marks them; all rooms without that mark go.
void WorldGenerator::RemoveEpilogueLevels() {
    const Room start = world.currentLevel;
    const std::vector<Room> rooms = world.RoomsOfGrid();
    Spread(start); // finds the way to each room, which KeepWayTo follows back
    int keptCells = KeepWayTo(start.get());
    for (const Room& room : rooms)
        if (room->HasBoss()) keptCells += KeepWayTo(room.get());
    KeepSideBranches(keptCells);

    for (const Room& room : rooms) CloseEntrancesToRemoved(*room);
    for (const Room& room : rooms)
        if (!room->isImportantInEpilogue) RemoveLevelFromWorld(room);
}

// Keeps the ways from the start to random rooms at the bottom and the right edge, in turns, until the page is large
// enough.
void WorldGenerator::KeepSideBranches(int keptCells) {
    int branches = 0;
    while (keptCells <= kEpilogueArea && branches < kMostSideBranches) {
        const bool isAtRightEdge = branches % 2 == 1;
        const Room end = DrawEndOfBranch(isAtRightEdge);
        ++branches;
        Log("Adding important level, area ", keptCells);
        keptCells += KeepWayTo(end.get());
    }
    if (branches == kMostSideBranches) LogWarning("Too many dead end iterations"); // the page is only smaller
}

// Draws a room at the page's right edge or at its bottom. Bosses' rooms are drawn again, since the ways there are kept
// already.
WorldGenerator::Room WorldGenerator::DrawEndOfBranch(bool isAtRightEdge) const {
    while (true) {
        const int column = isAtRightEdge ? world.worldWidth - 1 : Random(0, world.worldWidth);
        const int row = isAtRightEdge ? Random(0, world.worldHeight) : 0;
        const Room& drawn = world.levelsGrid.At(column, row);
        const bool isOfBoss = drawn && drawn->HasBoss();
        if (!isOfBoss) return drawn;
    }
}

void WorldGenerator::CloseEntrancesToRemoved(Level& room) const {
    for (int i = 0; i < int(room.areEntrancesDisabled.size()); ++i) {
        const Room behind = RoomBehind(room, i);
        if (behind && !behind->isImportantInEpilogue) room.areEntrancesDisabled[i] = true;
    }
}

// Called when the page has lost a room. Returns whether heroes in that room can still finish it. A comic's page is
// finished at its last room. In the epilogue the bosses are anywhere, so every room must be within reach.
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
