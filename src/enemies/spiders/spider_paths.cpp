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

void SpiderPaths::GeneratePath(TerrainPath& blockades) {
    paths.push_back(blockades.GetComponent<Collider>());
    pathsList.push_back(LoopAround(blockades.Outline(), blockades.fill == TerrainFill::InvertedClosed));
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

SpiderPaths::SpiderPath SpiderPaths::LoopAround(const std::vector<Vec2>& outline, bool isInside) {
    SpiderPath loop{isInside, {}};
    const size_t count = outline.size();
    Vec2 lastCorner;
    for (size_t i = 0; i < count; ++i) {
        const Vec2 corner = outline[i];
        const Vec2 in = corner - outline[(i + count - 1) % count], out = outline[(i + 1) % count] - corner;
        const Vec2 left = CommonTools::Perpendicular(in.Unit() + out.Unit()).Unit();
        const Vec2 vertex = corner + left * (isInside ? -kLoopOffset : kLoopOffset);
        // In a tight hollow the offset turns short edges round, and a spider would run to and fro there.
        if (i > 0 && (vertex - loop.vertices.back()).Dot(corner - lastCorner) <= 0) continue;
        loop.vertices.push_back(vertex);
        lastCorner = corner;
    }
    return loop;
}

int SpiderPaths::IndexOf(const Ref<Collider>& rock) const {
    const auto found = std::ranges::find(paths, rock);
    return found == paths.end() ? -1 : int(found - paths.begin());
}
COMPONENT(SpiderPaths)
