#pragma once
#include "engine/objects/ref.h"
#include "world/reach/room_shape.h"

class LevelEntrance;
class PathDefinition;
class Scene;

// A loaded room as it is just now, with its chosen variant and its walled-up openings.
struct Survey {
    RoomShape shape;
    std::vector<Ref<LevelEntrance>> entrances;  // beside shape.openings
    std::vector<Ref<PathDefinition>> liftPaths; // beside shape.lifts

    Survey() = default;
    explicit Survey(const Scene& room);

    // Another number when rock or floors have come or gone, so that a new survey is due.
    static size_t Stamp(const Scene& room);

private:
    void AddLift(const Ref<PathDefinition>& path);
};
