#include "bosses/path_boss_point.h"

#include "common/current.h"
#include "common/geometry.h"
#include "hero/platformer_character_2d.h"

namespace {
constexpr float kHeroIsClose = 12;                                      // units
constexpr float kSideAngles[PathBossPoint::kSides] = {270, 90, 180, 0}; // degrees

// Returns the closest point whose direction is less than `mostOff` degrees away from the given one.
Ref<PathBossPoint> FindClosest(const std::vector<Ref<PathBossPoint>>& points, const PathBossPoint& from,
                               float direction, float mostOff) {
    const auto wayTo = [&](const Ref<PathBossPoint>& other) { return Vec2(other->Position() - from.Position()); };
    Ref<PathBossPoint> closest;
    for (const Ref<PathBossPoint>& other : points) {
        const float off = Rotation(wayTo(other).Angle() - direction).Signed();
        if (other.Get() == &from || off < -mostOff || off >= mostOff) continue;
        if (!closest || wayTo(other).Length() < wayTo(closest).Length()) closest = other;
    }
    return closest;
}

// A point in the rock has walls around it anyway, so they cut nobody off from it.
bool IsWallBetween(const PathBossPoint& one, const PathBossPoint& other) {
    const bool areBothInTheOpen = !one.isBehindScene && !other.isBehindScene;
    return areBothInTheOpen && CommonTools::RaycastFromTo(one.Position(), other.Position(), kWalls);
}
}

// Finds the closest point on each side. Among `neighbours` are only those that no wall cuts off: a boss can fly there.
void PathBossPoint::FindNeighbours(const std::vector<Ref<PathBossPoint>>& points, float overlap) {
    const float halfSector = 45 * (1 + overlap); // degrees
    for (size_t side = 0; side < kSides; ++side) {
        const Ref<PathBossPoint> closest = FindClosest(points, *this, kSideAngles[side], halfSector);
        const bool isCutOff = closest && IsWallBetween(*this, *closest);
        closestNeighbours[side] = closest; // GetSumPriority counts those that are cut off, too
        neighbours[side] = isCutOff ? nullptr : closest;
    }
}

bool PathBossPoint::IsPlayerClose() const {
    return IsHeroWithin(kHeroIsClose, Position());
}

// Returns how much the point and its surroundings draw a boss. Points behind a wall count, too.
int PathBossPoint::GetSumPriority() const {
    int sum = priority;
    for (const Side side : {Down, Up, Left, Right}) sum += PriorityBeside(side);
    return sum;
}

// Where the mesh ends, the point counts once more in place of a neighbour, so that edges draw a boss like the middle
// does. Only the right edge is meant to draw it less.
int PathBossPoint::PriorityBeside(Side side) const {
    if (const Ref<PathBossPoint>& neighbour = closestNeighbours[side]) return neighbour->priority;
    return side == Right ? 0 : priority;
}

// Returns the neighbour that draws a boss most, or none where walls cut off all of them.
Ref<PathBossPoint> PathBossPoint::GetNeighbourWithHighestPriority() const {
    Ref<PathBossPoint> best;
    for (const Ref<PathBossPoint>& neighbour : neighbours) {
        if (!neighbour) continue;
        const bool drawsMore = !best || neighbour->GetSumPriority() > best->GetSumPriority();
        if (drawsMore) best = neighbour;
    }
    return best;
}

// A point that has been visited begins again at 0, so that it doesn't draw the boss straight back. A priority below 0
// lasts only until the next frame.
void PathBossPoint::Update() {
    if (isBeingVisited || priority < 0) priority = 0;
    isBeingVisited = false;
    const bool hasBonus = highPriority;
    if (hasBonus != IsPlayerClose()) GiveOrTakeBonus();
}

// While a hero is close, the point draws the boss more. Once he has left, it loses as much, even if a visit has set its
// priority to 0 in between.
void PathBossPoint::GiveOrTakeBonus() {
    highPriority = !highPriority;
    priority += highPriority ? playerHighPriority : -playerHighPriority;
}
COMPONENT(PathBossPoint)
