#include "enemies/paths/path_points.h"

#include "engine/random.h"

namespace {
constexpr int kTriesInZone = 100; // after that the zone seems to have no other point
}

// Returns the point in whose cell `position` is or, with `randomPossiblePoint`, any from there up to the top row.
Ref<SceneObject> PathPoints::GetPointInVerticalColumn(Vec2 position, bool randomPossiblePoint) const {
    const std::vector<Ref<SceneObject>>& pointsFromTop = zonesTransforms.at(ColumnAt(position.x)).columnsTransforms;
    const int ownRow = RowAt(position.y);
    const int row = randomPossiblePoint ? Random(0, ownRow + 1) : ownRow; // from 0 to its own
    return pointsFromTop.at(size_t(row));
}

// Columns are numbered from the left, so the number of each is that of the borders before it.
size_t PathPoints::ColumnAt(float x) const {
    const auto isToTheLeft = [&](const Ref<SceneObject>& border) { return border->Position().x < x; };
    return size_t(std::ranges::count_if(zonesVerticalBorders, isToTheLeft));
}

// Rows are numbered from the top.
int PathPoints::RowAt(float y) const {
    const auto isAbove = [&](const Ref<SceneObject>& border) { return border->Position().y > y; };
    return int(std::ranges::count_if(zonesHorizontalBorders, isAbove));
}

// A zone may have no point but the last one, so after many tries this draws new zones, too.
Ref<SceneObject> PathPoints::GetRandomPoint(const Ref<SceneObject>& lastPointTransform) const {
    const bool mustDiffer = lastPointTransform && HasOtherPointThan(lastPointTransform);
    const ZonesTransforms* zone = &RandomOf(zonesTransforms);
    Ref<SceneObject> point = RandomOf(zone->columnsTransforms);
    int tries = 1;
    while (mustDiffer && point == lastPointTransform) {
        point = RandomOf(zone->columnsTransforms);
        if (tries > kTriesInZone) zone = &RandomOf(zonesTransforms);
        ++tries;
    }
    return point;
}

bool PathPoints::HasOtherPointThan(const Ref<SceneObject>& point) const {
    for (const ZonesTransforms& zone : zonesTransforms) {
        for (const Ref<SceneObject>& other : zone.columnsTransforms)
            if (other != point) return true;
    }
    return false;
}
COMPONENT(PathPoints)
