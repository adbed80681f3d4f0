// A room's place on the page, and how its openings meet those of its neighbours.
#include "common/current.h"
#include "common/odds.h"
#include "coop/torvex_multiplayer.h"
#include "world/level_entrance.h"
#include "world/world.h"

#include <charconv>

namespace {
constexpr float kBehindOpening = 5;    // units: a point so far behind an opening lies in the next room
constexpr float kOnCornerLine = 0.01f; // cells
constexpr float kOpeningsMeet = 0.2f;  // cells
constexpr float kSameOpening = 0.05f;  // units, between the scene and the catalogue
constexpr int kMostFailedMatches = 1000;
constexpr int kUnnamedFamilies = 10'000'000; // so many that two rooms hardly ever share one

bool IsInFloorOrCeiling(Direction side) {
    return side == Direction::Up || side == Direction::Down;
}

// One step out of the room; none for what is no side.
Vec2 OutOf(Direction side) {
    const bool isSide = LevelEntrance::OppositeDirection(side) != Direction::None;
    return isSide ? LevelEntrance::DirectionToVector(side) : Vec2();
}

// Rounds a place on an edge of the room to the nearest half cell, but never to a corner, where no opening can be. The
// edge begins at `from`, and all are in cells.
float RoundAlongEdge(float place, float from, float length) {
    float rounded = float(Round(2 * place)) / 2;
    const bool isFirstCorner = std::abs(rounded - from) < kOnCornerLine;
    if (isFirstCorner) rounded += 0.5f;
    const bool isLastCorner = std::abs(rounded - (from + length)) < kOnCornerLine;
    if (isLastCorner) rounded -= 0.5f;
    return rounded;
}

// Returns the two-digit number that begins so many characters before the name's end; none if no digits are there.
std::optional<int> ReadTwoDigits(std::string_view name, size_t beforeEnd) {
    if (name.size() < beforeEnd) return std::nullopt;
    const char* first = name.data() + name.size() - beforeEnd;
    int number = 0;
    const char* end = std::from_chars(first, first + 2, number).ptr;
    const bool areDigits = end == first + 2;
    return areDigits ? std::optional(number) : std::nullopt;
}

// Rooms of one family look alike. "W01_Room_12_03_01" is of family 1203. A room with another kind of name gets a random
// family, which it hardly ever shares.
int ReadOrRollFamily(std::string_view name) {
    const std::optional<int> size = ReadTwoDigits(name, 8), family = ReadTwoDigits(name, 5);
    if (size && family) return 100 * *size + *family;
    return Random(0, kUnnamedFamilies);
}

int AllOrNone(int percent) {
    return Rolls(percent) ? 100 : 0;
}

// Returns each trap's chance to be left out of a new room, in percent. Most modes roll once for the whole room, which
// then keeps all of its traps or none. Those called "evenly" leave each trap to chance, but not online, where both
// devices would need a word about each one.
int RollTrapRemoval() {
    using enum GameData::TrapRemovalMode;
    const Ref<GameData> data = GameData::FindInstance();
    switch (data ? data->trapRemovalMode : Unknown) {
    case Legacy:
    case Remove0: return 0;
    case Remove75: return AllOrNone(75);
    case Remove75Evenly: return IsPlayedOnline() ? AllOrNone(75) : 75;
    case Remove87: return AllOrNone(87);
    case Remove87Evenly: return IsPlayedOnline() ? AllOrNone(87) : 87;
    default: return 100;
    }
}

// The generator tried to put two rooms side by side, and this opening led against a wall. After a thousand such
// failures the opening is walled up: else the generator might never find a room that fits there.
void CountFailedMatch(Level& room, int entrance) {
    int& failures = room.numAttemptsToMatchEntrance.at(entrance);
    ++failures;
    if (failures > kMostFailedMatches) room.areEntrancesDisabled.at(entrance) = true;
}

// Asks whether the point lies in a cell of the room, or on its edge.
bool HasCellAt(Vec2 point, const Level& room) {
    const Level::Bounds cells{room.gridPosition + room.gridSize / 2, room.gridSize / 2};
    return cells.Contains(point);
}

// An opening may lie on the line between two cells, and so lead into two at once. Asks whether the other room has only
// one of them: then half of the opening would meet a wall.
bool StraddlesEdgeOf(const Level& other, Vec2 opening, Direction side) {
    const bool leadsUpOrDown = IsInFloorOrCeiling(side);
    const float along = leadsUpOrDown ? opening.x : opening.y;
    const bool leadsIntoTwoCells = along == std::floor(along);
    if (!leadsIntoTwoCells) return false;
    const Vec2 behindOpening = opening + OutOf(side) / 2; // where both cells meet
    const Vec2 halfCell = leadsUpOrDown ? Vec2(0.5f, 0) : Vec2(0, 0.5f);
    return HasCellAt(behindOpening - halfCell, other) != HasCellAt(behindOpening + halfCell, other);
}

// One attempt to match an opening with the other room. It succeeds if the opening leads into one there, or elsewhere.
// Failures at a wall are counted, because an opening that fails too often is walled up.
bool TryToMatch(Level& room, int entrance, const Level& other) {
    const bool meetsWall = room.EntranceLeadsToLevel(entrance, other) && !room.FindMatchingEntrance(entrance, other);
    if (meetsWall) {
        CountFailedMatch(room, entrance);
        return false;
    }
    const Vec2 opening = room.entrancesCastOntoGridPositions.at(entrance);
    return !StraddlesEdgeOf(other, opening, room.description.entrancesDirections[entrance]);
}

// Returns the opening of the other room that this one meets; -1 if it meets a wall there. Only open ones count that
// face it, and both must lie at the same place on the page.
int FindOpeningThatMeets(const Level& room, int entrance, const Level& other) {
    const Direction facing = LevelEntrance::OppositeDirection(room.description.entrancesDirections[entrance]);
    const std::vector<Direction>& sides = other.description.entrancesDirections;
    for (int i = 0; i < int(sides.size()); ++i) {
        const bool isOpenToHere = sides[i] == facing && !other.IsEntranceClosed(i);
        if (!isOpenToHere) continue;
        const Vec2 here = room.entrancesCastOntoGridPositions.at(entrance);
        const Vec2 there = other.entrancesCastOntoGridPositions.at(i);
        if ((here - there).Length() < kOpeningsMeet) return i;
    }
    return -1;
}

// Returns where a stretch of cells lies on a page of so many: 1 at its end, also if it covers all, and -1 at its start.
float EdgeTouchedBy(float from, float length, int cellsOfPage) {
    if (from + length >= float(cellsOfPage)) return 1;
    return from == 0 ? -1 : 0;
}
}

Level::Level(LevelDescription roomDescription, Vec2 worldPosition, Vec2 cell)
    : description(std::move(roomDescription)), position(worldPosition), gridPosition(cell),
      gridSize(description.RoundedSize()), bounds{position + description.center, description.size / 2} {
    removeTrapsPercentage = RollTrapRemoval();
    const size_t entrances = description.entrancesDirections.size();
    numAttemptsToMatchEntrance.resize(entrances);
    entrancesCastOntoGridPositions.resize(entrances);
    for (int i = 0; i < int(entrances); ++i) CastEntranceOntoGrid(i);
    levelFamily = ReadOrRollFamily(description.name);
}

// Returns which edges of the page the room touches. On each axis 1 stands for the right or upper edge, -1 for the left
// or lower one, and 0 for neither.
Vec2 Level::getBorders() const {
    const World& world = *World::FindInstance();
    return {EdgeTouchedBy(gridPosition.x, gridSize.x, world.worldWidth),
            EdgeTouchedBy(gridPosition.y, gridSize.y, world.worldHeight)};
}

// Notes in cells where on the page an opening is. It may be drawn a little off its place, but must meet that of the
// next room: so it is moved onto the edge between both, and along that to the nearest half cell.
void Level::CastEntranceOntoGrid(int entrance) {
    const Vec2 place = position + description.entrancesPositions.at(entrance); // world units
    const Vec2 cells{place.x / LevelDescription::LevelSegmentSize.x, place.y / LevelDescription::LevelSegmentSize.y};
    Vec2& cast = entrancesCastOntoGridPositions.at(entrance);
    if (IsInFloorOrCeiling(description.entrancesDirections.at(entrance)))
        cast = {RoundAlongEdge(cells.x, gridPosition.x, gridSize.x), float(Round(cells.y))};
    else
        cast = {float(Round(cells.x)), RoundAlongEdge(cells.y, gridPosition.y, gridSize.y)};
}

// The point lies in the room to which the opening leads, if there is any.
Vec2 Level::GetEntranceTargetWorldPosition(int entrance) const {
    return position + description.entrancesPositions.at(entrance) +
           OutOf(description.entrancesDirections.at(entrance)) * kBehindOpening;
}

// The point lies in the cell to which the opening leads.
Vec2 Level::GetEntranceTargetGridPosition(int entrance) const {
    return entrancesCastOntoGridPositions.at(entrance) + OutOf(description.entrancesDirections.at(entrance)) / 2;
}

bool Level::EntranceLeadsToLevel(int entrance, const Level& otherLevel) const {
    return otherLevel.bounds.Contains(GetEntranceTargetWorldPosition(entrance));
}

// Asks whether this opening leads into an open one of the other room.
bool Level::FindMatchingEntrance(int entrance, const Level& otherLevel) const {
    return EntranceLeadsToLevel(entrance, otherLevel) && FindOpeningThatMeets(*this, entrance, otherLevel) >= 0;
}

// Finds the opening of the other room into which this one leads, and notes where on the page that is. Returns false,
// and notes the origin, if this one leads elsewhere or against a wall.
bool Level::FindMatchingEntrance(int entrance, const Level& otherLevel, Vec2& matchingEntranceWorldPosition) const {
    matchingEntranceWorldPosition = {};
    if (!EntranceLeadsToLevel(entrance, otherLevel)) return false;
    const int other = FindOpeningThatMeets(*this, entrance, otherLevel);
    const bool meetsWall = other < 0;
    if (meetsWall) return false;
    matchingEntranceWorldPosition = otherLevel.position + otherLevel.description.entrancesPositions.at(other);
    return true;
}

// One attempt of the generator to put this room beside the other one. Fails if an opening of this room would lead
// against a wall there, or if both look alike and `checkLevelFamily` forbids that.
bool Level::AlignsWith(const Level& other, bool checkLevelFamily) {
    const bool lookAlike = levelFamily == other.levelFamily;
    if (checkLevelFamily && lookAlike) return false;
    for (int i = 0; i < int(description.entrancesDirections.size()); ++i)
        if (!IsEntranceClosed(i) && !TryToMatch(*this, i, other)) return false;
    return true;
}

// An opening that the list doesn't have is open.
bool Level::IsEntranceClosed(int entrance) const {
    const bool isListed = size_t(entrance) < areEntrancesDisabled.size();
    return isListed && areEntrancesDisabled[entrance];
}

// Returns which opening of the room's description an entrance in its scene is; -1 if it is none of them.
int Level::EntranceAt(Vec2 scenePosition) const {
    const std::vector<Vec2>& places = description.entrancesPositions;
    for (int i = 0; i < int(places.size()); ++i)
        if ((places[i] - scenePosition).Length() <= kSameOpening) return i;
    return -1;
}

void Level::OpenAllEntrances() {
    areEntrancesDisabled.assign(areEntrancesDisabled.size(), false);
}
