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

// Opens the closed entrance of `reached` that faces this entrance of `room`, and the entrance itself.
bool OpenPair(Level& room, size_t entrance, Level& reached) {
    for (size_t facing = 0; facing < reached.areEntrancesDisabled.size(); ++facing) {
        const Vec2 gap = reached.entrancesCastOntoGridPositions[facing] - room.entrancesCastOntoGridPositions[entrance];
        if (gap.Length() >= 0.1f || !reached.areEntrancesDisabled[facing]) continue;
        reached.areEntrancesDisabled[facing] = false;
        room.areEntrancesDisabled[entrance] = false;
        return true;
    }
    return false;
}
}

// Rooms are scattered first, while there is space for large ones; then every gap is closed.
void WorldGenerator::Fill() {
    for (int i = 0; i < kScatteredTries; ++i) {
        const int column = 2 * Random(0, world.worldWidth / 2);
        GenerateLevel(column, Random(0, world.worldHeight), 1);
    }
    for (int x = 0; x < world.worldWidth; ++x)
        for (int y = 0; y < world.worldHeight; ++y) GenerateLevel(x, y, kTriesForACell);
}

float WorldGenerator::ChanceInFill(const LevelDescription& description) const {
    if (!description.bosses.empty() || NameHasAny(description.name, {kChaosRoom, kComboArena, kSpeedCourse})) return 0;
    float chance = 1;
    for (const ShapeChance& shape : kShapeChances)
        if (NameHas(description.name, shape.kind) && !(shape.inEpilogueOnly && IsComicBook()))
            chance *= IsTrailerBuild() ? shape.inTrailer : shape.usual;
    return chance;
}

// Most tries fail, so the cheap tests come first, and a room that was made for this cell is only rolled anew.
void WorldGenerator::GenerateLevel(int iX, int iY, int maxAttempts) {
    const Room& cell = world.levelsGrid.At(iX, iY);
    if (cell) return;
    if (currentWorldLevels.empty()) throw GameError(Join("the catalogue has no rooms for book ", world.worldIndex + 1));

    const Vec2 gridPosition{float(iX), float(iY)};
    std::vector<Room> candidates(currentWorldLevels.size());
    int tries = 0;
    for (; tries < maxAttempts && !cell; ++tries) {
        const size_t drawn = size_t(Random(0, int(candidates.size())));
        const LevelDescription& description = *currentWorldLevels[drawn];
        if (chancesInFill[drawn] == 0 || Random(0.f, 1.f) > chancesInFill[drawn]) continue;
        if (!AreCellsFree(gridPosition, description.RoundedSize())) continue;

        Room& candidate = candidates[drawn];
        if (candidate)
            RollEntrances(*candidate);
        else
            candidate = CreateLevel(description, gridPosition);
        if (CanLevelBePlaced(*candidate)) AddLevelToWorld(candidate);
    }
    if (maxAttempts > 1 && tries == maxAttempts) Log("Unable to generate room ", iX, "/", iY);
}

// Puts the first candidate that fits on the grid and returns it; none when the tries run out.
WorldGenerator::Room WorldGenerator::PlaceWhereItFits(int tries, const std::function<Room()>& candidate) {
    for (int i = 0; i < tries; ++i) {
        const Room room = candidate();
        if (!CanLevelBePlaced(*room)) continue;
        AddLevelToWorld(room);
        return room;
    }
    return nullptr;
}

bool WorldGenerator::AreCellsFree(Vec2 gridPosition, Vec2 gridSize) const {
    const CellBox box(gridPosition, gridSize);
    for (int x = box.left; x < box.right; ++x)
        for (int y = box.bottom; y < box.top; ++y)
            if (!world.levelsGrid.Has(x, y) || world.levelsGrid.At(x, y)) return false;
    return true;
}

// No entrance may lead off the page, except the exit, which the room in the bottom right corner must have.
bool WorldGenerator::RespectsPageEdges(const Level& level) const {
    const CellBox box(level.gridPosition, level.gridSize);
    const Vec2 beyondExit{float(world.worldWidth) + 0.5f, 0.5f};
    bool hasExit = false;
    for (size_t i = 0; i < level.areEntrancesDisabled.size(); ++i) {
        if (level.areEntrancesDisabled[i]) continue;
        const Direction side = level.description.entrancesDirections[i];
        if (side == Direction::Up && box.top == world.worldHeight) return false;
        if (side == Direction::Down && box.bottom == 0) return false;
        if (side == Direction::Left && box.left == 0) return false;
        if (side != Direction::Right || box.right != world.worldWidth) continue;
        if (!IsComicBook() || level.GetEntranceTargetGridPosition(i) != beyondExit) return false;
        hasExit = true;
    }
    const bool isInExitCorner = IsComicBook() && box.bottom == 0 && box.right == world.worldWidth;
    return hasExit || !isInExitCorner;
}

bool WorldGenerator::CanLevelBePlaced(Level& level) {
    if (!AreCellsFree(level.gridPosition, level.gridSize) || !RespectsPageEdges(level)) return false;
    const CellBox box(level.gridPosition, level.gridSize);
    for (int x = box.left; x < box.right; ++x)
        if (!AlignsWithNeighbor(level, x, box.top) || !AlignsWithNeighbor(level, x, box.bottom - 1)) return false;
    for (int y = box.bottom; y < box.top; ++y)
        if (!AlignsWithNeighbor(level, box.right, y) || !AlignsWithNeighbor(level, box.left - 1, y)) return false;
    return true;
}

// The neighbour is asked first: it closes an entrance that a thousand candidates couldn't answer.
bool WorldGenerator::AlignsWithNeighbor(Level& level, int gridX, int gridY) {
    if (!world.levelsGrid.Has(gridX, gridY)) return true;
    const Room& neighbour = world.levelsGrid.At(gridX, gridY);
    const bool checkFamily = currentWorldLevels.size() > kPoolOfFewRooms;
    return !neighbour || (neighbour->AlignsWith(level, checkFamily) && level.AlignsWith(*neighbour, checkFamily));
}

WorldGenerator::Room WorldGenerator::RoomBehind(const Level& level, size_t entrance) const {
    if (level.areEntrancesDisabled[entrance]) return nullptr;
    return world.GetLevelFromGridPosition(level.GetEntranceTargetGridPosition(entrance));
}

// Returns the rooms that can be reached through open entrances, nearest first, and marks them with a new search id.
std::vector<WorldGenerator::Room> WorldGenerator::Spread(const Room& from,
                                                         const std::function<bool(const Level&)>& mayEnter) {
    from->isReachable = ++reachabilitySearchID;
    std::vector<Room> reached{from};
    for (size_t next = 0; next < reached.size(); ++next) {
        const Room room = reached[next];
        for (size_t i = 0; i < room->areEntrancesDisabled.size(); ++i) {
            const Room behind = RoomBehind(*room, i);
            if (!behind || behind->isReachable == reachabilitySearchID) continue;
            if (mayEnter && !mayEnter(*behind)) continue;
            behind->isReachable = reachabilitySearchID;
            behind->reachabilityPath = room.get();
            reached.push_back(behind);
        }
    }
    return reached;
}

bool WorldGenerator::TestReachability() {
    const std::vector<Room>& cells = world.levelsGrid.array2DAsList;
    if (std::ranges::find(cells, nullptr) != cells.end()) return false;
    for (;;) {
        Spread(world.currentLevel);
        const auto cutOff =
            std::ranges::find_if(cells, [&](const Room& room) { return room->isReachable != reachabilitySearchID; });
        if (cutOff == cells.end()) return true;
        if (TryOpenLevel()) continue;
        LogWarning("Unable to reach level ", (*cutOff)->description.name);
        return false;
    }
}

// Opens one way from the rooms that the last search reached to one that it didn't.
bool WorldGenerator::TryOpenLevel() {
    const auto isReached = [&](const Room& room) { return room && room->isReachable == reachabilitySearchID; };
    std::vector<Level*> candidates; // a room stands here the more often, the larger it is and the more ways it has
    for (const Room& room : world.levelsGrid.array2DAsList) {
        if (isReached(room)) continue;
        for (size_t i = 0; i < room->areEntrancesDisabled.size(); ++i)
            if (isReached(world.GetLevelFromGridPosition(room->GetEntranceTargetGridPosition(i))))
                candidates.push_back(room.get());
    }
    while (!candidates.empty()) {
        const auto drawn = candidates.begin() + Random(0, int(candidates.size()));
        Level& room = **drawn;
        candidates.erase(drawn);
        for (size_t i = 0; i < room.areEntrancesDisabled.size(); ++i) {
            const Room neighbour = world.GetLevelFromWorldPosition(room.GetEntranceTargetWorldPosition(i));
            if (isReached(neighbour) && OpenPair(room, i, *neighbour)) return true;
        }
    }
    return false;
}

// Keeps only the ways from the start to the bosses, and some side branches to the right and bottom edges.
void WorldGenerator::RemoveEpilogueLevels() {
    world.currentLevel->reachabilityPath = nullptr;
    Spread(world.currentLevel);
    int area = 0;
    const auto keepWayTo = [&](Level* room) {
        for (; room && !room->isImportantInEpilogue; room = room->reachabilityPath) {
            room->isImportantInEpilogue = true;
            area += Round(room->gridSize.x * room->gridSize.y);
        }
    };
    const std::vector<Room> rooms = RoomsOnGrid();
    keepWayTo(world.currentLevel.get());
    for (const Room& room : rooms)
        if (room->HasBoss()) keepWayTo(room.get());

    int branches = 0;
    while (area <= kEpilogueArea && branches < kMostSideBranches) {
        const Room& end = branches % 2 == 1 ? world.levelsGrid.At(world.worldWidth - 1, Random(0, world.worldHeight))
                                            : world.levelsGrid.At(Random(0, world.worldWidth), 0);
        if (end && end->HasBoss()) continue;
        ++branches;
        Log("Adding important level, area ", area);
        keepWayTo(end.get());
    }
    if (branches == kMostSideBranches) LogWarning("Too many dead end iterations"); // the page is only smaller

    for (const Room& room : rooms)
        for (size_t i = 0; i < room->areEntrancesDisabled.size(); ++i)
            if (const Room behind = RoomBehind(*room, i); behind && !behind->isImportantInEpilogue)
                room->areEntrancesDisabled[i] = true;
    for (const Room& room : rooms)
        if (!room->isImportantInEpilogue) RemoveLevelFromWorld(room);
}

// A comic's page only needs its end. In the epilogue the bosses are anywhere.
bool WorldGenerator::CanBeFinishedFrom(const Room& room) {
    const std::vector<Room> reached = Spread(room);
    if (!IsComicBook()) return reached.size() == world.RoomsOfGrid().size();
    return std::ranges::count(reached, world.levelsGrid.At(world.worldWidth - 1, 0)) > 0;
}

bool WorldGenerator::IsPlayerInADeadEnd() const {
    const auto areNeighbours = [&](const Level& room, const auto& holds) {
        for (size_t i = 0; i < room.areEntrancesDisabled.size(); ++i)
            if (const Room behind = RoomBehind(room, i); behind && !holds(*behind)) return false;
        return true;
    };
    const auto wasVisited = [&](const Level& room) { return room.wasVisited || &room == world.currentLevel.get(); };
    return areNeighbours(*world.currentLevel,
                         [&](const Level& room) { return wasVisited(room) && areNeighbours(room, wasVisited); });
}
