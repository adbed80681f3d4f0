#include "bosses/path_boss_point.h"

#include "common/current.h"
#include "common/geometry.h"
#include "hero/platformer_character_2d.h"

namespace {
constexpr float kHeroIsClose = 12;                                      // units
constexpr float kSideAngles[PathBossPoint::kSides] = {270, 90, 180, 0}; // degrees
}

void PathBossPoint::FindNeighbours(const std::vector<Ref<PathBossPoint>>& points, float overlap) {
    const float halfSector = 45 * (1 + overlap);
    const auto wayTo = [this](const Ref<PathBossPoint>& other) { return Vec2(other->Position() - Position()); };
    for (size_t side = 0; side < kSides; ++side) {
        Ref<PathBossPoint> closest;
        for (const Ref<PathBossPoint>& other : points) {
            const float off = Rotation(wayTo(other).Angle() - kSideAngles[side]).Signed();
            if (other.Get() == this || off < -halfSector || off >= halfSector) continue;
            if (!closest || wayTo(other).Length() < wayTo(closest).Length()) closest = other;
        }
        const bool isCutOff = closest && !isBehindScene && !closest->isBehindScene &&
                              CommonTools::RaycastFromTo(Position(), closest->Position(), kWalls);
        closestNeighbours[side] = closest;
        neighbours[side] = isCutOff ? nullptr : closest;
    }
}

bool PathBossPoint::IsPlayerClose() const {
    return IsHeroWithin(kHeroIsClose, Position());
}

// A point stands in for the neighbours that it lacks, except for the right one.
int PathBossPoint::GetSumPriority() const {
    int sum = priority;
    for (size_t side = 0; side < kSides; ++side)
        sum += closestNeighbours[side] ? closestNeighbours[side]->priority : side == Right ? 0 : priority;
    return sum;
}

Ref<PathBossPoint> PathBossPoint::GetNeighbourWithHighestPriority() const {
    Ref<PathBossPoint> best;
    for (const Ref<PathBossPoint>& neighbour : neighbours)
        if (neighbour && (!best || neighbour->GetSumPriority() > best->GetSumPriority())) best = neighbour;
    return best;
}

void PathBossPoint::Update() {
    if (std::exchange(isBeingVisited, false) || priority < 0) priority = 0;
    const bool isClose = IsPlayerClose();
    if (std::exchange(highPriority, isClose) != isClose) priority += isClose ? playerHighPriority : -playerHighPriority;
}
COMPONENT(PathBossPoint)
