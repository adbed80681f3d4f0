#include "world/props/move_according_to_level_height.h"

#include "common/current.h"
#include "core/game_master.h"
#include "world/world.h"

void MoveAccordingToLevelHeight::Created() {
    GameMaster::gm->moveBackgroundAccordingToLevelHeight = *this;
}

void MoveAccordingToLevelHeight::ChangePosition() {
    constexpr float kHeightByCells[] = {12, 6, 0};
    const World& world = *World::FindInstance();
    if (world.worldIndex >= kEpilogue || world.currentLevel == currentLevel.lock()) return;
    currentLevel = world.currentLevel;
    const size_t index = size_t(Round(world.currentLevel->gridSize.y) - 1);
    const Vec3 place = Object().LocalPosition();
    if (index < std::size(kHeightByCells)) Object().SetLocalPosition({place.x, kHeightByCells[index], place.z});
}
COMPONENT(MoveAccordingToLevelHeight)
