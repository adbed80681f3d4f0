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

Vec2 ShadowOffset(const TerrainPath& blockades) {
    const bool isFloor = blockades.fill == TerrainFill::None;
    if (!isFloor) return kOffRock;
    return World::FindInstance()->worldIndex == kHive ? kOffHiveFloor : kOffFloor;
}
}

// Shadows fall to the lower right. `reverse` is for islands, whose outlines have their rock on the other side.
bool shadows::IsCastingShadowDirection(Vec2 direction, bool reverse) {
    return (direction.x >= 0 && direction.y >= 0) != reverse;
}

// Walks along the outline, and makes a shadow of each run of edges that cast one.
void shadows::GenerateShadows(const TerrainPath& blockades, const TerrainPath& background) {
    const std::vector<Vec2>& line = blockades.vertices;
    const size_t count = line.size();
    if (count < 2) return;
    const bool isIsland = blockades.fill == TerrainFill::Closed;
    const Vec2 offset = ShadowOffset(blockades);
    const auto casts = [&](size_t edge) {
        return IsCastingShadowDirection(line[(edge + 1) % count] - line[edge % count], isIsland);
    };

    // The walk begins on a lit edge, so that it cuts no shadow in two.
    size_t start = 0;
    while (start + 1 < count && casts(start)) ++start;
    if (start + 1 == count) start = 0;
    const size_t end = start + count;

    std::vector<Vec2> run;
    for (size_t i = start; i <= end; ++i) {
        const bool belongsToRun = casts(i) || !run.empty(); // the last corner of a run begins a lit edge
        if (!belongsToRun) continue;
        run.push_back(line[i % count] + offset + Vec2(blockades.Position()));
        const bool isRunComplete = !casts(i) || i == end;
        if (!isRunComplete) continue;
        if (isIsland) std::ranges::reverse(run);
        CreateShadowsAlongPath(run, blockades, background);
        run.clear();
    }
}

// Only the stretches that fall on the back rock are seen, which is tested about once a unit.
void shadows::CreateShadowsAlongPath(const std::vector<Vec2>& verts, const TerrainPath& blockades,
                                     const TerrainPath& backgroundPath) {
    std::vector<Vec2> backRock = backgroundPath.vertices;
    for (Vec2& corner : backRock) corner += backgroundPath.Position();
    const bool isRockInside = backgroundPath.fill == TerrainFill::Closed;

    std::vector<Vec2> shadow;
    for (size_t from = 0; from + 1 < verts.size(); ++from) {
        const Vec2 way = verts[from + 1] - verts[from];
        const int steps = std::max(Round(way.Length()), 1);
        const auto pointAt = [&](int step) { return verts[from] + way * (float(step) / float(steps)); };
        for (int step = 0; step <= steps; ++step) {
            const bool isSeen = InsidePolygon(backRock, pointAt(step)) == isRockInside;
            if (isSeen) {
                const bool isCorner = step == steps;
                if (shadow.empty() || isCorner) shadow.push_back(pointAt(step));
            } else if (!shadow.empty()) {
                // It ends a little before the rock does.
                if (step >= 2 && pointAt(step - 2) != shadow.back()) shadow.push_back(pointAt(step - 2));
                CreateShadowObject(shadow, blockades.Object());
                shadow.clear();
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

// A shadow is drawn like terrain, beside the rock that casts it.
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

// Removes pieces at both ends that are too short.
void shadows::RemoveBrokenVerts(std::vector<Vec2>& path) {
    while (path.size() > 2 && (path[1] - path[0]).Length() <= kShortestEnd) path.erase(path.begin());
    while (path.size() > 2 && (path.back() - path[path.size() - 2]).Length() <= kShortestEnd) path.pop_back();
}
