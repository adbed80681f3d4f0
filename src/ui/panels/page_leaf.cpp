#include "ui/panels/page_leaf.h"

#include "engine/render/painter.h"
#include "engine/render/texture.h"

COMPONENT(PageLeaf)

namespace {
constexpr int kLeafColumns = 96, kLeafRows = 32;
constexpr float kFoldTilt = 0.6f;    // radians at the beginning; the fold ends upright
constexpr float kRollRadius = 0.09f; // of the page's width, at its thickest
constexpr Color kLeafBack{1, 0.953f, 0.863f};
constexpr float kShowThrough = 0.1f; // how much of the drawing is seen from behind
constexpr float kLeafShadow = 0.35f;

// The page is wrapped round a roll that lies across it.
struct PageRoll {
    Vec2 across; // from the fold to the lifted corner
    float fold, radius;

    PageRoll(const Rect& page, float turned) {
        const float tilt = kFoldTilt * (1 - turned);
        across = {std::cos(tilt), -std::sin(tilt)};
        fold = Lerp(Reach({page.Max().x, page.y}), Reach({page.x, page.Max().y}), turned);
        radius = page.width * kRollRadius * (0.04f + std::sin(turned * kPi));
    }
    float Reach(Vec2 point) const { return point.x * across.x + point.y * across.y; }
    float AngleAt(Vec2 point) const { return std::clamp((Reach(point) - fold) / radius, 0.f, kPi); }
    float HeightAt(Vec2 point) const { return radius * (1 - std::cos(AngleAt(point))); }
    Vec2 Bend(Vec2 point) const {
        const float beyond = std::max(0.f, Reach(point) - fold);
        const float lyingBack = std::max(0.f, beyond - kPi * radius);
        return point + across * (radius * std::sin(AngleAt(point)) - lyingBack - beyond);
    }
};

enum class LeafLayer { Front, Shadow, Back }; // in the order of drawing

// The paper darkens where it turns away from the reader, which draws the edge of the roll.
Painter::Colors ShadeOfLeaf(const Painter& painter, LeafLayer layer, float angle, float alpha) {
    if (layer == LeafLayer::Shadow) return painter.Pack({0, 0, 0, kLeafShadow * alpha});
    const float light = 0.3f + 0.7f * std::sqrt(std::abs(std::cos(angle)));
    if (layer == LeafLayer::Front) return painter.Pack({light, light, light, alpha});
    const float drawing = light * kShowThrough, paper = light - drawing;
    return {painter.Pack({drawing, drawing, drawing, alpha}).color,
            painter.Pack(kLeafBack * Color{paper, paper, paper, alpha}).color};
}
}

void PageLeaf::Paint(Painter& painter, const Placement& place, float alpha) {
    Texture* picture = sprite ? sprite->GetTexture() : texture.Get();
    if (!picture) return;
    const Rect page = GetRect().Local(), uv = sprite ? sprite->uv : part;
    painter.Use(picture, material.Get());
    if (turned <= 0)
        return painter.Quad({place.ToWorld(page.Min()), place.ToWorld(Vec2{page.x, page.Max().y}),
                             place.ToWorld(page.Max()), place.ToWorld(Vec2{page.Max().x, page.y})},
                            {1, 1, 1, alpha}, uv);

    const PageRoll roll(page, std::min(turned, 1.f));
    const auto pointAt = [&](Vec2 share) { return page.Min() + share * Vec2(page.width, page.height); };
    const auto paintCell = [&](LeafLayer layer, Vec2 cell) {
        constexpr Vec2 kCorners[] = {{0, 0}, {0, 1}, {1, 1}, {1, 0}}, kCell{1.f / kLeafColumns, 1.f / kLeafRows};
        constexpr uint32_t kTriangles[] = {0, 1, 2, 0, 2, 3};
        const bool showsBack = roll.AngleAt(pointAt((cell + Vec2(0.5f, 0.5f)) * kCell)) > kPi / 2;
        if (showsBack == (layer == LeafLayer::Front)) return;
        const Painter::Mesh mesh = painter.Add(4, 6);
        for (size_t i = 0; i < 4; ++i) {
            const Vec2 share = (cell + kCorners[i]) * kCell, point = pointAt(share);
            const Vec2 cast = layer == LeafLayer::Shadow ? Vec2(0.3f, -0.2f) * roll.HeightAt(point) : Vec2();
            const Painter::Colors shade = ShadeOfLeaf(painter, layer, roll.AngleAt(point), alpha);
            mesh.vertices[i] = {place.ToWorld(roll.Bend(point) + cast),
                                {uv.x + share.x * uv.width, uv.y + (1 - share.y) * uv.height},
                                shade.color,
                                shade.glow};
        }
        for (size_t i = 0; i < 6; ++i) mesh.indices[i] = mesh.first + kTriangles[i];
    };
    for (LeafLayer layer : {LeafLayer::Front, LeafLayer::Shadow, LeafLayer::Back})
        for (int x = 0; x < kLeafColumns; ++x)
            for (int y = 0; y < kLeafRows; ++y) paintCell(layer, {float(x), float(y)});
}
