#include "world/props/shadows.h"

#include "common/current.h"
#include "common/prefab_reference.h"
#include "engine/physics/terrain_path.h"
#include "world/world.h"

#include <numbers>

namespace {
constexpr Vec2 kOffRock{0.9f, -0.9f}, kOffFloor{0.9f, -2.4f}, kOffHiveFloor{0.9f, -1.2f};
constexpr float kShortestEnd = 2.05f;   // units: a shorter piece at the end of a shadow would look broken off
constexpr float kShortestShadow = 1.5f; // units: a shorter one would be a mere grey square
constexpr float kShadowDepth = 0.025f;

float LengthOf(const std::vector<Vec2>& line) {
    float length = 0;
    for (size_t i = 1; i < line.size(); ++i) length += (line[i] - line[i - 1]).Length();
    return length;
}
}

bool shadows::IsCastingShadowDirection(Vec2 direction, bool reverse) {
    return (direction.x >= 0 && direction.y >= 0) != reverse;
}

void shadows::GenerateShadows(const TerrainPath& blockades, const TerrainPath& background) {
    const std::vector<Vec2>& line = blockades.vertices;
    const size_t count = line.size();
    if (count < 2) return;
    const bool isIsland = blockades.fill == TerrainFill::Closed;
    auto casts = [&](size_t i) { return IsCastingShadowDirection(line[(i + 1) % count] - line[i % count], isIsland); };
    Vec2 shift = kOffRock;
    if (blockades.fill == TerrainFill::None)
        shift = World::FindInstance()->worldIndex == kHive ? kOffHiveFloor : kOffFloor;

    // The walk begins on a lit edge, so that it cuts no shadow in two.
    size_t start = 0;
    while (start + 1 < count && casts(start)) ++start;
    if (start + 1 == count) start = 0;
    std::vector<Vec2> run;
    for (size_t i = start; i <= start + count; ++i) {
        if (casts(i) || !run.empty()) run.push_back(line[i % count] + shift + Vec2(blockades.Position()));
        if (run.empty() || (casts(i) && i != start + count)) continue;
        if (isIsland) std::ranges::reverse(run);
        CreateShadowsAlongPath(std::exchange(run, {}), blockades, background);
    }
}

// Only the stretches that fall on the back rock are seen, which is tested about once a unit.
void shadows::CreateShadowsAlongPath(const std::vector<Vec2>& verts, const TerrainPath& blockades,
                                     const TerrainPath& backgroundPath) {
    std::vector<Vec2> polygon = backgroundPath.vertices, shadow;
    for (Vec2& corner : polygon) corner += backgroundPath.Position();
    for (size_t from = 0; from + 1 < verts.size(); ++from) {
        const Vec2 way = verts[from + 1] - verts[from];
        const int steps = std::max(Round(way.Length()), 1);
        auto sample = [&](int i) { return verts[from] + way * (float(i) / float(steps)); };
        for (int i = 0; i <= steps; ++i) {
            if (InsidePolygon(polygon, sample(i)) == (backgroundPath.fill == TerrainFill::Closed)) {
                if (i == steps || shadow.empty()) shadow.push_back(sample(i));
            } else if (!shadow.empty()) {
                if (i >= 2 && sample(i - 2) != shadow.back()) shadow.push_back(sample(i - 2));
                CreateShadowObject(std::exchange(shadow, {}), blockades.Object());
            }
        }
    }
    CreateShadowObject(shadow, blockades.Object());
}

// Seen from a point inside, the corners go once round.
bool shadows::InsidePolygon(const std::vector<Vec2>& polygon, Vec2 p) {
    double angle = 0;
    for (size_t i = 0; i < polygon.size(); ++i) {
        const Vec2 a = polygon[i] - p, b = polygon[(i + 1) % polygon.size()] - p;
        angle += Angle2D(a.x, a.y, b.x, b.y);
    }
    return std::abs(angle) >= std::numbers::pi;
}

double shadows::Angle2D(double x1, double y1, double x2, double y2) {
    return std::atan2(x1 * y2 - y1 * x2, x1 * x2 + y1 * y2);
}

void shadows::CreateShadowObject(std::vector<Vec2> line, SceneObject& parent) {
    RemoveBrokenVerts(line);
    if (LengthOf(line) < kShortestShadow) return;
    const Ref<SceneObject> shadow =
        Instantiate(PrefabReference::GetPrefab("F2d_BlockadesShadow_01"), Vec3(0, 0, kShadowDepth));
    TerrainPath& path = *shadow->GetComponent<TerrainPath>();
    path.vertices = std::move(line);
    path.Rebuild();
    shadow->SetParent(parent.Parent() ? parent.Parent() : Ref<SceneObject>(parent));
}

void shadows::RemoveBrokenVerts(std::vector<Vec2>& path) {
    while (path.size() > 2 && (path[1] - path[0]).Length() <= kShortestEnd) path.erase(path.begin());
    while (path.size() > 2 && (path.back() - path[path.size() - 2]).Length() <= kShortestEnd) path.pop_back();
}
