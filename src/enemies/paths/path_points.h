#pragma once
#include "engine/objects/component.h"

// Places to go to, in columns with as many rows each. Borders part them, so that a boss finds the place above a hero.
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

    // In the column and row of that place, or any in the column that is not below it.
    Ref<SceneObject> GetPointInVerticalColumn(Vec2 position, bool randomPossiblePoint) const;
    // Another one than the last, if there is another.
    Ref<SceneObject> GetRandomPoint(const Ref<SceneObject>& lastPointTransform) const;
};
