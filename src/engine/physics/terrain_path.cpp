#include "engine/physics/terrain_path.h"

namespace {
constexpr float kShortestEdge = 0.05f; // corners nearer than this count as one
}

// Removes the last vertex first, so that the numbers of the others stay right.
void TerrainPath::RemoveVertices(std::vector<int> indices) {
    std::sort(indices.begin(), indices.end(), std::greater());
    indices.erase(std::unique(indices.begin(), indices.end()), indices.end());
    for (int index : indices) {
        if (index < 0 || size_t(index) >= vertices.size()) throw GameError(Name() + " has no such vertex to remove");
        vertices.erase(vertices.begin() + index);
    }
}

void TerrainPath::Rebuild() {
    ++builds;
    Apply();
}

// Traces the outline into a list that keeps its memory: terrain that moves is traced in every frame.
static void Trace(const TerrainPath& terrain, std::vector<Vec2>& outline) {
    outline.clear();
    const Placement& world = terrain.Object().World();
    for (Vec2 vertex : terrain.vertices) {
        if (std::ranges::count(terrain.excluded, vertex)) continue;
        Vec2 corner = world.ToWorld(terrain.offset + vertex);
        if (outline.empty() || (corner - outline.back()).Length() > kShortestEdge) outline.push_back(corner);
    }
    const bool isOpen = terrain.fill == TerrainFill::None;
    if (isOpen) return;
    // After the last corner comes the first one again, so these two must lie apart, too.
    while (outline.size() > 1 && (outline.front() - outline.back()).Length() <= kShortestEdge) outline.pop_back();
}

std::vector<Vec2> TerrainPath::Outline() const {
    std::vector<Vec2> outline;
    Trace(*this, outline);
    return outline;
}

// Fills in the shape's kind and points as they lie in the world now. The caller calls Finish.
void TerrainPath::Build(Shape& shape) const {
    switch (fill) {
    case TerrainFill::Closed: shape.kind = Shape::Area; break;
    case TerrainFill::InvertedClosed: shape.kind = Shape::Outside; break;
    case TerrainFill::None: shape.kind = Shape::Line; break;
    }
    Trace(*this, shape.points);
}

size_t TerrainPath::Stamp() const {
    return size_t(builds);
}

COMPONENT(TerrainPath)
