#pragma once
#include "engine/objects/component.h"

// A grid of target points in columns of equal length. Borders divide the room into zones, so that a boss can find the
// point above a hero.
class PathPoints : public Component {
public:
    struct ZonesTransforms {
        std::string zoneName;
        std::vector<Ref<SceneObject>> columnsTransforms; // from the top row down
        FIELDS(zoneName, columnsTransforms)
    };
    std::vector<ZonesTransforms> zonesTransforms; // from left to right, one more than there are vertical borders
    std::vector<Ref<SceneObject>> zonesVerticalBorders, zonesHorizontalBorders;
    FIELDS(zonesTransforms, zonesVerticalBorders, zonesHorizontalBorders)

    // Returns the point in the column and row of `position`. With `randomPossiblePoint`, any point of that column that
    // is not below it.
    Ref<SceneObject> GetPointInVerticalColumn(Vec2 position, bool randomPossiblePoint) const;
    // Returns a random point other than `lastPointTransform`, if there is another.
    Ref<SceneObject> GetRandomPoint(const Ref<SceneObject>& lastPointTransform) const;

private:
    size_t ColumnAt(float x) const;
    int RowAt(float y) const;
    bool HasOtherPointThan(const Ref<SceneObject>& point) const;
};
