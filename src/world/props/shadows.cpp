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

// Returns how far the shadow lies from what casts it. That is rock, or a floor, which is a mere line without an inside.
Vec2 ShadowOffset(const TerrainPath& caster) {
    const bool isFloor = caster.fill == TerrainFill::None;
    if (!isFloor) return kOffRock;
    return World::FindInstance()->worldIndex == kHive ? kOffHiveFloor : kOffFloor;
}

// Returns the stretches of a closed outline whose edges cast a shadow, each from its first corner to its last one.
std::vector<std::vector<Vec2>> FindCastingStretches(const std::vector<Vec2>& outline, bool isIsland) {
    const size_t count = outline.size();
    if (count < 2) return {};
    const auto corner = [&](size_t i) { return outline[i % count]; }; // after the last one comes the first again
    const auto casts = [&](size_t edge) {
        return shadows::IsCastingShadowDirection(corner(edge + 1) - corner(edge), isIsland);
    };
    // Goes round from an edge that casts none, so that no stretch is cut in two.
    size_t start = 0;
    while (start < count && casts(start)) ++start;

    std::vector<std::vector<Vec2>> stretches;
    bool isWithinStretch = false;
    for (size_t edge = start; edge < start + count; ++edge) {
        const bool isCasting = casts(edge);
        if (isCasting && !isWithinStretch) stretches.push_back({corner(edge)});
        if (isCasting) stretches.back().push_back(corner(edge + 1));
        isWithinStretch = isCasting;
    }
    return stretches;
}
}

// Shadows fall to the lower right. `reverse` is for islands, whose outlines have their rock on the other side.
bool shadows::IsCastingShadowDirection(Vec2 direction, bool reverse) {
    return (direction.x >= 0 && direction.y >= 0) != reverse;
}

// Draws the shadow of a piece of rock, or of a floor, on the rock that is seen behind it.
void shadows::GenerateShadows(const TerrainPath& caster, const TerrainPath& backRock) {
    const bool isIsland = caster.fill == TerrainFill::Closed;
    const Vec2 offset = ShadowOffset(caster);
    for (std::vector<Vec2>& stretch : FindCastingStretches(caster.vertices, isIsland)) {
        for (Vec2& corner : stretch) corner = corner + offset + Vec2(caster.Position());
        // An island's outline has its rock on the right. Turned round, it has that on the left, like that of the walls.
        if (isIsland) std::ranges::reverse(stretch);
        CreateShadowsAlongPath(stretch, caster, backRock);
    }
}

// Draws those parts of a shadow's line that fall on the back rock, which is tested about once a unit.
void shadows::CreateShadowsAlongPath(const std::vector<Vec2>& verts, const TerrainPath& blockades,
                                     const TerrainPath& backgroundPath) {
    std::vector<Vec2> backRock = backgroundPath.vertices;
    for (Vec2& corner : backRock) corner += backgroundPath.Position();
    const bool isRockInside = backgroundPath.fill == TerrainFill::Closed;

    std::vector<Vec2> shadow; // the part that is being followed
    for (size_t from = 0; from + 1 < verts.size(); ++from) {
        const Vec2 way = verts[from + 1] - verts[from];
        const int steps = std::max(Round(way.Length()), 1);
        const auto pointAt = [&](int step) { return verts[from] + way * (float(step) / float(steps)); };
        for (int step = 0; step <= steps; ++step) {
            const bool isOnRock = InsidePolygon(backRock, pointAt(step)) == isRockInside;
            if (isOnRock) {
                const bool isBeginOrCorner = shadow.empty() || step == steps;
                if (isBeginOrCorner) shadow.push_back(pointAt(step));
            } else if (!shadow.empty()) { // it ends a little before the rock does
                if (step >= 2 && pointAt(step - 2) != shadow.back()) shadow.push_back(pointAt(step - 2));
                CreateShadowObject(shadow, blockades.Object());
                shadow.clear();
            }
        }
    }
    CreateShadowObject(shadow, blockades.Object());
}

// Returns whether the point is inside. Seen from there, the corners go once round.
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

// Draws a shadow along that line, if it is long enough to be seen. It is made like terrain, and becomes a sibling of
// the rock that casts it, or its child if that has no parent.
void shadows::CreateShadowObject(std::vector<Vec2> line, SceneObject& rock) {
    RemoveBrokenVerts(line);
    if (LengthOf(line) < kShortestShadow) return;
    const Ref<SceneObject> shadow =
        Instantiate(PrefabReference::GetPrefab("F2d_BlockadesShadow_01"), Vec3(0, 0, kShadowDepth));
    TerrainPath& path = *shadow->GetComponent<TerrainPath>();
    path.vertices = std::move(line);
    path.Rebuild();
    shadow->SetParent(rock.Parent() ? rock.Parent() : Ref<SceneObject>(rock));
}

// Removes pieces at both ends that are too short.
void shadows::RemoveBrokenVerts(std::vector<Vec2>& path) {
    while (path.size() > 2 && (path[1] - path[0]).Length() <= kShortestEnd) path.erase(path.begin());
    while (path.size() > 2 && (path.back() - path[path.size() - 2]).Length() <= kShortestEnd) path.pop_back();
}
