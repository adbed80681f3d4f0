#pragma once
#include "common/current.h"
#include "world/level.h"

// Returns the room that is played if `thing` is in it, and none while its room is being loaded beside that one.
inline std::shared_ptr<Level> OwnRoom(const Component& thing) {
    const std::shared_ptr<Level> room = CurrentRoom();
    return room && room->loadedScene == Ref<Scene>(thing.Object().GetScene()) ? room : nullptr;
}
