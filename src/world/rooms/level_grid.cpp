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

Vec2 OutOf(Direction side) {
    return LevelEntrance::OppositeDirection(side) == Direction::None ? Vec2() : LevelEntrance::DirectionToVector(side);
}

// Returns the nearest half cell along an edge of the room, but never one of its corners.
float CastAlongEdge(float cells, float from, float length) {
    float cast = float(Round(2 * cells)) / 2;
    if (std::abs(cast - from) < kOnCornerLine) cast += 0.5f;
    if (std::abs(cast - (from + length)) < kOnCornerLine) cast -= 0.5f;
    return cast;
}

// "W01_Room_12_03_01" is of family 1203.
int FamilyOf(std::string_view name) {
    const auto read = [name](size_t fromEnd, int& number) {
        const char* digits = name.data() + name.size() - fromEnd;
        return std::from_chars(digits, digits + 2, number).ptr == digits + 2;
    };
    int size = 0, family = 0;
    return name.size() >= 8 && read(8, size) && read(5, family) ? 100 * size + family : Random(0, kUnnamedFamilies);
}

// Online, a room keeps all of its traps or none, so that both devices need no word about each one.
int RollTrapRemoval() {
    using enum GameData::TrapRemovalMode;
    const Ref<GameData> data = GameData::FindInstance();
    const bool isLocal = !IsPlayedOnline();
    const auto allOrNone = [](int percent) { return Rolls(percent) ? 100 : 0; };
    switch (data ? data->trapRemovalMode : Unknown) {
    case Legacy:
    case Remove0: return 0;
    case Remove75: return allOrNone(75);
    case Remove75Evenly: return isLocal ? 75 : allOrNone(75);
    case Remove87: return allOrNone(87);
    case Remove87Evenly: return isLocal ? 87 : allOrNone(87);
    default: return 100;
    }
}

// An opening on the line between two cells needs the same neighbour behind both of its halves.
bool StraddlesEdgeOf(const Level& other, Vec2 opening, Direction side) {
    const float along = IsInFloorOrCeiling(side) ? opening.x : opening.y;
    if (along != std::floor(along)) return false;
    const Vec2 behind = opening + OutOf(side) / 2, aside = IsInFloorOrCeiling(side) ? Vec2(0.5f, 0) : Vec2(0, 0.5f);
    const Level::Bounds cells{other.gridPosition + other.gridSize / 2, other.gridSize / 2};
    return cells.Contains(behind - aside) != cells.Contains(behind + aside);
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
    levelFamily = FamilyOf(description.name);
}

Vec2 Level::getBorders() const {
    const Ref<World> world = World::FindInstance();
    auto edge = [](float from, float size, int whole) {
        return from + size >= float(whole) ? 1.f : from == 0 ? -1.f : 0.f;
    };
    return {edge(gridPosition.x, gridSize.x, world->worldWidth), edge(gridPosition.y, gridSize.y, world->worldHeight)};
}

void Level::CastEntranceOntoGrid(int entrance) {
    const Vec2 place = position + description.entrancesPositions.at(entrance);
    const Vec2 cells{place.x / LevelDescription::LevelSegmentSize.x, place.y / LevelDescription::LevelSegmentSize.y};
    entrancesCastOntoGridPositions.at(entrance) =
        IsInFloorOrCeiling(description.entrancesDirections.at(entrance))
            ? Vec2(CastAlongEdge(cells.x, gridPosition.x, gridSize.x), float(Round(cells.y)))
            : Vec2(float(Round(cells.x)), CastAlongEdge(cells.y, gridPosition.y, gridSize.y));
}

Vec2 Level::GetEntranceTargetWorldPosition(int entrance) const {
    return position + description.entrancesPositions.at(entrance) +
           OutOf(description.entrancesDirections.at(entrance)) * kBehindOpening;
}

Vec2 Level::GetEntranceTargetGridPosition(int entrance) const {
    return entrancesCastOntoGridPositions.at(entrance) + OutOf(description.entrancesDirections.at(entrance)) / 2;
}

bool Level::EntranceLeadsToLevel(int entrance, const Level& otherLevel) const {
    return otherLevel.bounds.Contains(GetEntranceTargetWorldPosition(entrance));
}

bool Level::FindMatchingEntrance(int entrance, const Level& otherLevel, Vec2& matchingEntranceWorldPosition) const {
    matchingEntranceWorldPosition = {};
    if (!EntranceLeadsToLevel(entrance, otherLevel)) return false;
    const Direction facing = LevelEntrance::OppositeDirection(description.entrancesDirections[entrance]);
    const LevelDescription& other = otherLevel.description;
    for (int j = 0; j < int(other.entrancesDirections.size()); ++j) {
        if (other.entrancesDirections[j] != facing || otherLevel.IsEntranceClosed(j)) continue;
        const Vec2 apart =
            entrancesCastOntoGridPositions.at(entrance) - otherLevel.entrancesCastOntoGridPositions.at(j);
        if (apart.Length() >= kOpeningsMeet) continue;
        matchingEntranceWorldPosition = otherLevel.position + other.entrancesPositions.at(j);
        return true;
    }
    return false;
}

bool Level::FindMatchingEntrance(int entrance, const Level& otherLevel) const {
    Vec2 unused;
    return FindMatchingEntrance(entrance, otherLevel, unused);
}

bool Level::AlignsWith(const Level& other, bool checkLevelFamily) {
    if (checkLevelFamily && levelFamily == other.levelFamily) return false;
    for (int i = 0; i < int(description.entrancesDirections.size()); ++i) {
        if (IsEntranceClosed(i)) continue;
        if (EntranceLeadsToLevel(i, other) && !FindMatchingEntrance(i, other)) {
            if (++numAttemptsToMatchEntrance.at(i) > kMostFailedMatches) areEntrancesDisabled.at(i) = true;
            return false;
        }
        if (StraddlesEdgeOf(other, entrancesCastOntoGridPositions.at(i), description.entrancesDirections[i]))
            return false;
    }
    return true;
}

bool Level::IsEntranceClosed(int entrance) const {
    return size_t(entrance) < areEntrancesDisabled.size() && areEntrancesDisabled[entrance];
}

int Level::EntranceAt(Vec2 scenePosition) const {
    const std::vector<Vec2>& places = description.entrancesPositions;
    const auto found =
        std::ranges::find_if(places, [&](Vec2 at) { return (at - scenePosition).Length() <= kSameOpening; });
    return found == places.end() ? -1 : int(found - places.begin());
}

void Level::OpenAllEntrances() {
    areEntrancesDisabled.assign(areEntrancesDisabled.size(), false);
}
