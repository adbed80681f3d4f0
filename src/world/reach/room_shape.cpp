#include "world/reach/room_shape.h"

namespace {
constexpr float kSpikeHeight = 0.9f; // units

// A doorway reaches from the end of its corridor to where the wall would stand.
Box Doorway(const RoomDrawing& drawing, const RoomDrawing::Opening& opening) {
    Box box = Box::Of(opening.position, opening.position);
    for (int index : opening.vertices) {
        const Vec2 corner = drawing.walls[index];
        box = {Box::Of(box.min, corner).min, Box::Of(box.max, corner).max};
    }
    return box;
}
}

RoomShape::RoomShape(const RoomDrawing& drawing) : walls(drawing.walls), rocks(drawing.islands) {
    for (const RoomDrawing::Strip& floor : drawing.floors) floors.push_back({floor.from.x, floor.to.x, floor.from.y});
    for (const RoomDrawing::Strip& strip : drawing.spikes) AddSpikes(strip.from, strip.to);
    for (const RoomDrawing::Opening& opening : drawing.openings)
        openings.push_back({opening.side, opening.position, Doorway(drawing, opening)});
}

void RoomShape::AddSpikes(Vec2 from, Vec2 to) {
    const Vec2 along = (to - from).Unit();
    const Vec2 toPoints = Vec2(-along.y, along.x) * kSpikeHeight;
    spikes.push_back(Box::Of(from, to + toPoints));
}
