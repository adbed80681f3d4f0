/*
 * Converts an object's place within the current room into cells of the page.
 */
#include "world/world_map.h"

#include "common/current.h"
#include "world/level.h"

// A room at x 2, 3 cells wide, gives 2.1 to 4.9, so its far edge never counts as cell 5.
Vec3 WorldMap::TransformToGridPosition(const SceneObject& objectTransform) {
    constexpr Vec2 kCell = LevelDescription::LevelSegmentSize, kInside{0.1f, 0.1f};
    const Level& room = *CurrentRoom();
    const Vec2 onPage = room.position + Vec2(objectTransform.Position());
    const Vec2 least = room.gridPosition + kInside, most = room.gridPosition + room.gridSize - kInside;
    return {std::clamp(onPage.x / kCell.x, least.x, most.x), std::clamp(onPage.y / kCell.y, least.y, most.y)};
}
COMPONENT(WorldMap)
