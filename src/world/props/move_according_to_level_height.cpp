#include "world/props/move_according_to_level_height.h"

#include "common/current.h"
#include "core/game_master.h"
#include "world/world.h"

void MoveAccordingToLevelHeight::Created() {
    GameMaster::gm->moveBackgroundAccordingToLevelHeight = *this;
}

// Called whenever the heroes come into a room. The taller it is, the lower the backdrop hangs.
void MoveAccordingToLevelHeight::ChangePosition() {
    constexpr float kHeightByCells[] = {12, 6, 0}; // units, for rooms that are 1, 2 and 3 cells tall
    const World& world = *World::FindInstance();
    const bool isSameRoom = world.currentLevel == currentLevel.lock(); // for which the backdrop was hung last
    if (isSameRoom || world.worldIndex >= kEpilogue) return;
    currentLevel = world.currentLevel;
    const size_t cells = size_t(Round(world.currentLevel->gridSize.y));
    const bool isListed = cells >= 1 && cells <= std::size(kHeightByCells);
    if (!isListed) return;
    const Vec3 place = Object().LocalPosition();
    Object().SetLocalPosition({place.x, kHeightByCells[cells - 1], place.z});
}
COMPONENT(MoveAccordingToLevelHeight)
