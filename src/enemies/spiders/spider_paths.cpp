#include "enemies/spiders/spider_paths.h"

#include "common/geometry.h"
#include "engine/physics/terrain_path.h"
#include "engine/render/line_renderer.h"
#include "engine/scenes/scene.h"

namespace {
constexpr float kLoopOffset = 1; // units from each corner, along its bisector
constexpr Color kDebugLineColor{0, 1, 1};

bool IsWalkedBySpiders(const std::string& name) {
    const auto has = [&](std::string_view part) { return name.find(part) != name.npos; };
    return has("F2d_Blockades") && !has("F2d_BlockadesBack") && !has("F2d_BlockadesShadow") && !has("(Clone)");
}

// Returns the point that lies so many units to the left of an outline where that turns.
Vec2 BesideCorner(const std::vector<Vec2>& outline, size_t corner, float unitsToTheLeft) {
    const size_t count = outline.size();
    const Vec2 previous = outline[(corner + count - 1) % count], next = outline[(corner + 1) % count];
    const Vec2 along = (outline[corner] - previous).Unit() + (next - outline[corner]).Unit(); // between its two edges
    return outline[corner] + CommonTools::Perpendicular(along).Unit() * unitsToTheLeft;
}

// In a tight hollow the loop would run backward along a short edge of the rock, and a spider to and fro there.
bool RunsBackward(Vec2 alongLoop, Vec2 alongRock) {
    return alongLoop.Dot(alongRock) <= 0;
}
}

Ref<SpiderPaths> SpiderPaths::OfActiveScene() {
    if (const Ref<SpiderPaths> shared = FindFirstIn<SpiderPaths>(Scenes::Active())) return shared;
    const Ref<SpiderPaths> made = SceneObject::Make("SpiderPaths")->AddComponent<SpiderPaths>();
    made->GeneratePaths();
    return made;
}

void SpiderPaths::GeneratePaths() {
    for (const Ref<TerrainPath>& piece : FindAllIn<TerrainPath>(Scenes::Active()))
        if (IsWalkedBySpiders(piece->Name())) GeneratePath(*piece);
}

// Adds the loop round one piece of rock. A room's own walls are drawn as a hole in the rock, so their loop is inside.
void SpiderPaths::GeneratePath(TerrainPath& rock) {
    const bool isInside = rock.fill == TerrainFill::InvertedClosed;
    rocks.push_back(rock.GetComponent<Collider>());
    pathsList.push_back(LoopAround(rock.Outline(), isInside));
    if (showsDebugLines) DrawDebugLines(pathsList.back());
}

void SpiderPaths::DrawDebugLines(const SpiderPath& loop) {
    if (loop.vertices.empty()) return;
    const Ref<LineRenderer> line = Object().AddComponent<LineRenderer>();
    line->points.assign(loop.vertices.begin(), loop.vertices.end());
    line->points.push_back(loop.vertices.front());
    line->startColor = line->endColor = kDebugLineColor;
    line->sortingLayer = Asset<SortingLayer>("Foreground");
}

// Returns a rock's outline, moved a bit into the air: to its left, as it runs clockwise, or to its right inside.
SpiderPaths::SpiderPath SpiderPaths::LoopAround(const std::vector<Vec2>& outline, bool isInside) {
    SpiderPath loop{isInside, {}};
    const float unitsToTheLeft = isInside ? -kLoopOffset : kLoopOffset;
    Vec2 lastCorner; // the one to which the loop's last vertex belongs
    for (size_t i = 0; i < outline.size(); ++i) {
        const Vec2 vertex = BesideCorner(outline, i, unitsToTheLeft);
        const bool isFirst = i == 0;
        if (!isFirst && RunsBackward(vertex - loop.vertices.back(), outline[i] - lastCorner)) continue;
        loop.vertices.push_back(vertex);
        lastCorner = outline[i];
    }
    return loop;
}

bool SpiderPaths::HasVertex(int path, int vertex) const {
    if (path < 0 || path >= std::ssize(pathsList)) return false;
    return vertex >= 0 && vertex < std::ssize(pathsList[size_t(path)].vertices);
}

int SpiderPaths::IndexOf(const Ref<Collider>& rock) const {
    const auto found = std::ranges::find(rocks, rock);
    return found == rocks.end() ? -1 : int(found - rocks.begin());
}
COMPONENT(SpiderPaths)
