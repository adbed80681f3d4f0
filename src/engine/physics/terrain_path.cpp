#include "engine/physics/terrain_path.h"

namespace {
constexpr float kShortestEdge = 0.05f; // corners nearer than this count as one
}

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

std::vector<Vec2> TerrainPath::Outline() const {
    std::vector<Vec2> outline;
    const Placement& world = Object().World();
    for (Vec2 vertex : vertices) {
        if (std::find(excluded.begin(), excluded.end(), vertex) != excluded.end()) continue;
        Vec2 corner = world.ToWorld(offset + vertex);
        if (outline.empty() || (corner - outline.back()).Length() > kShortestEdge) outline.push_back(corner);
    }
    if (fill != TerrainFill::None)
        while (outline.size() > 1 && (outline.front() - outline.back()).Length() <= kShortestEdge) outline.pop_back();
    return outline;
}

void TerrainPath::Build(Shape& shape) const {
    constexpr Shape::Kind kKinds[] = {Shape::Area, Shape::Outside, Shape::Line};
    shape.kind = kKinds[Index(fill)];
    shape.points = Outline();
}

size_t TerrainPath::Stamp() const {
    return size_t(builds);
}

COMPONENT(TerrainPath)
