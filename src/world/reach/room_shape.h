#pragma once
#include "engine/physics/shape.h"
#include "engine/scenes/room_drawing.h"

// All of a room that decides where a hero can get to. The content builder fills it from a drawing, the self-playing run
// from the room that is loaded.
struct RoomShape {
    using Side = RoomDrawing::Side;

    struct Floor { // can be jumped through from below and dropped through from above
        float left, right, y;
    };
    struct Lift {
        std::vector<Vec2> path; // of the middle of its platform
        bool isOneWay = false;  // platforms come at the first point and vanish at the last
    };
    struct Spring {
        Vec2 position;
        float speed; // units a second, upward
    };
    struct Opening {
        Side side;
        Vec2 position;
        Box doorway; // what is rock when the opening is walled up
    };

    std::vector<Vec2> walls;              // rock is all around this outline
    std::vector<std::vector<Vec2>> rocks; // and inside these
    std::vector<Floor> floors;
    std::vector<Box> spikes;
    std::vector<Lift> lifts;
    std::vector<Spring> springs;
    std::vector<Opening> openings; // 32 at most

    RoomShape() = default;
    explicit RoomShape(const RoomDrawing& drawing);
    void AddSpikes(Vec2 from, Vec2 to); // a strip whose points are on its left
};
