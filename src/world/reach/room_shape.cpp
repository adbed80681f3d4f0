#include "world/reach/room_shape.h"

namespace {
constexpr float kSpikeHeight = 0.9f; // units

// Returns the box around an opening and the corners of its corridor: all that is rock when the opening is walled up.
Box Doorway(const RoomDrawing& drawing, const RoomDrawing::Opening& opening) {
    Vec2 low = opening.position, high = opening.position;
    for (int index : opening.vertices) {
        const Vec2 corner = drawing.walls[index];
        low = {std::min(low.x, corner.x), std::min(low.y, corner.y)};
        high = {std::max(high.x, corner.x), std::max(high.y, corner.y)};
    }
    return {low, high};
}
}

// Takes over what a drawing has. Lifts and springs aren't in it, so whoever makes the shape adds them.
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
