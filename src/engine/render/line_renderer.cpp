#include "engine/render/line_renderer.h"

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
}

void LineRenderer::Draw(Painter& painter) {
    if (points.size() < 2) return;
    Texture* texture = sprite ? sprite->GetTexture() : &Band();
    if (!texture) return;
    painter.Use(texture, material.Get());
    const Placement& placement = Object().World();
    auto at = [&](size_t i) { return inWorld ? points[i] : placement.ToWorld(points[i]); };
    Rect uv = sprite ? sprite->uv : Rect{0, 0, 1, 1};

    size_t count = points.size();
    Painter::Mesh mesh = painter.Add(count * 2, (count - 1) * 6);
    for (size_t i = 0; i < count; ++i) {
        Vec3 point = at(i);
        Vec2 before = Vec2(point - at(i ? i - 1 : 0)).Unit(),
             behind = Vec2(at(std::min(i + 1, count - 1)) - point).Unit();
        Vec2 along = (before + behind).Unit();
        float t = float(i) / float(count - 1);
        // At a corner the band keeps its width; a very sharp one is cut off.
        float stretch = i && i + 1 < count ? 1 / std::max(along.Dot(behind), 0.4f) : 1;
        Vec2 side = Vec2(-along.y, along.x) * (Lerp(startWidth, endWidth, t) * widthMultiplier / 2 * stretch);
        Painter::Colors colors = painter.Pack(Lerp(startColor, endColor, t));
        float u = uv.x + uv.width * t;
        mesh.vertices[i * 2] = {point + side, {u, uv.y}, colors.color, colors.glow};
        mesh.vertices[i * 2 + 1] = {point - side, {u, uv.y + uv.height}, colors.color, colors.glow};
    }
    constexpr uint32_t kOrder[] = {0, 1, 3, 0, 3, 2};
    for (size_t i = 0; i < mesh.indices.size(); ++i) mesh.indices[i] = mesh.first + uint32_t(i / 6 * 2) + kOrder[i % 6];
}
