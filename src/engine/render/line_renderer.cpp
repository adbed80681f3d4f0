#include "engine/render/line_renderer.h"

#include "engine/scratch.h"

COMPONENT(LineRenderer)

namespace {
// White with clear borders above and below, so that plain lines have smooth edges.
Texture& Band() {
    static Ref<Texture> band;
    constexpr int kRows = 16;
    if (!band) {
        std::vector<uint8_t> pixels(kRows * 4, 255);
        std::fill_n(pixels.begin(), 4, uint8_t(0));
        std::fill_n(pixels.end() - 4, 4, uint8_t(0));
        band = Texture::Make(1, kRows, pixels);
    }
    return *band;
}

// Returns the way from a point in the middle of a line to its left edge. At a corner it is longer, so that the line
// keeps its width, but not so long that a very sharp corner would stick out.
Vec2 ToEdge(const std::vector<Vec3>& line, size_t i, float width) {
    constexpr float kSharpest = 0.4f; // as a cosine
    const size_t last = line.size() - 1;
    const bool isCorner = i > 0 && i < last; // at an end of the line one of the following two is zero
    const Vec2 toPoint = Vec2(line[i] - line[i > 0 ? i - 1 : 0]).Unit();
    const Vec2 fromPoint = Vec2(line[std::min(i + 1, last)] - line[i]).Unit();
    const Vec2 along = (toPoint + fromPoint).Unit();
    const float stretch = isCorner ? 1 / std::max(along.Dot(fromPoint), kSharpest) : 1;
    return Vec2(-along.y, along.x) * (width / 2 * stretch);
}
}

// Each point of the line has two corners, one on each edge. Those of two neighbours are joined by two triangles.
static void JoinCorners(const Painter::Mesh& mesh) {
    constexpr uint32_t kTriangles[] = {0, 1, 3, 0, 3, 2};
    for (size_t i = 0; i < mesh.indices.size(); ++i) {
        const uint32_t firstCorner = mesh.first + uint32_t(i / 6) * 2;
        mesh.indices[i] = firstCorner + kTriangles[i % 6];
    }
}

// Draws a band along the points. Width and colour change by the same step at each, however far apart they lie.
void LineRenderer::Draw(Painter& painter) {
    if (points.size() < 2) return;
    Texture* texture = sprite ? sprite->GetTexture() : &Band();
    if (!texture) return;
    painter.Use(texture, material.Get());

    Scratch<Vec3> line;
    const Placement& placement = Object().World();
    for (Vec3 point : points) line.push_back(inWorld ? point : placement.ToWorld(point));

    const size_t stretches = line.size() - 1;
    const Painter::Mesh mesh = painter.Add(line.size() * 2, stretches * 6);
    const Rect uv = sprite ? sprite->uv : Rect{0, 0, 1, 1};
    for (size_t i = 0; i < line.size(); ++i) {
        const float part = float(i) / float(stretches); // of the way
        const Vec2 toEdge = ToEdge(line, i, Lerp(startWidth, endWidth, part) * widthMultiplier);
        const Painter::Colors colors = painter.Pack(Lerp(startColor, endColor, part));
        const float u = uv.x + uv.width * part;
        mesh.vertices[i * 2] = {line[i] + toEdge, {u, uv.y}, colors.color, colors.glow};
        mesh.vertices[i * 2 + 1] = {line[i] - toEdge, {u, uv.y + uv.height}, colors.color, colors.glow};
    }
    JoinCorners(mesh);
}
