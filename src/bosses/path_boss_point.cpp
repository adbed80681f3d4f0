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

// Returns how much the point and its surroundings draw a boss. Where a neighbour is missing, the point counts in its
// place, so that the edges of the mesh draw as much as its middle. Only the right edge draws less.
int PathBossPoint::GetSumPriority() const {
    int sum = priority;
    for (size_t side = 0; side < kSides; ++side) {
        const Ref<PathBossPoint>& neighbour = closestNeighbours[side];
        if (neighbour)
            sum += neighbour->priority;
        else if (side != Right)
            sum += priority;
    }
    return sum;
}

Ref<PathBossPoint> PathBossPoint::GetNeighbourWithHighestPriority() const {
    Ref<PathBossPoint> best;
    for (const Ref<PathBossPoint>& neighbour : neighbours)
        if (neighbour && (!best || neighbour->GetSumPriority() > best->GetSumPriority())) best = neighbour;
    return best;
}

// A point begins again at 0 after a visit, so that it doesn't draw the boss straight back. It has a bonus while a hero
// is close. A visit may have taken that away already, so the next frame makes up for a priority below 0.
void PathBossPoint::Update() {
    if (isBeingVisited || priority < 0) priority = 0;
    isBeingVisited = false;

    const bool hadBonus = highPriority, deservesBonus = IsPlayerClose();
    if (deservesBonus && !hadBonus) priority += playerHighPriority;
    if (hadBonus && !deservesBonus) priority -= playerHighPriority;
    highPriority = deservesBonus;
}
COMPONENT(PathBossPoint)
