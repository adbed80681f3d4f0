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

// The page is wrapped round a roll that lies across it and wanders to the left. All points are those of the flat page.
class PageRoll {
public:
    PageRoll(const Rect& page, float turned) {
        const float tilt = kFoldTilt * (1 - turned);
        across_ = {std::cos(tilt), -std::sin(tilt)};
        const float atFirst = WayAcross({page.Max().x, page.y}), atLast = WayAcross({page.x, page.Max().y});
        fold_ = Lerp(atFirst, atLast, turned);
        radius_ = page.width * kRollRadius * (0.04f + std::sin(turned * kPi));
    }

    // 0 where the page still lies flat, and half a turn where it lies on its face.
    float AngleAt(Vec2 point) const { return std::clamp((WayAcross(point) - fold_) / radius_, 0.f, kPi); }
    float HeightAt(Vec2 point) const { return radius_ * (1 - std::cos(AngleAt(point))); }

    // Where the point is seen from above.
    Vec2 Bend(Vec2 point) const {
        const float beyondFold = std::max(0.f, WayAcross(point) - fold_);
        const float beyondRoll = std::max(0.f, beyondFold - kPi * radius_); // lies on its face, and leads back
        return point + across_ * (radius_ * std::sin(AngleAt(point)) - beyondRoll - beyondFold);
    }

private:
    float WayAcross(Vec2 point) const { return point.Dot(across_); }

    Vec2 across_; // from the fold to the lifted corner
    float fold_, radius_;
};

enum class LeafLayer { Front, Shadow, Back }; // in the order of drawing

// The paper darkens where it turns away from the reader. The root keeps the dark part narrow.
float LightOnLeaf(float angle) {
    constexpr float kDarkest = 0.3f;
    return kDarkest + (1 - kDarkest) * std::sqrt(std::abs(std::cos(angle)));
}

// Returns the two colours of a point: one by which the page's drawing is multiplied, and one that is added to it.
Painter::Colors ShadeOfLeaf(const Painter& painter, LeafLayer layer, float angle, float alpha) {
    if (layer == LeafLayer::Shadow) return painter.Pack({0, 0, 0, kLeafShadow * alpha});
    const float light = LightOnLeaf(angle);
    if (layer == LeafLayer::Front) return painter.Pack({light, light, light, alpha});
    const float drawing = light * kShowThrough; // the back shows little of it, and mostly blank paper
    const float paper = light - drawing;
    return {painter.Pack({drawing, drawing, drawing, alpha}).color,
            painter.Pack(kLeafBack * Color{paper, paper, paper, alpha}).color};
}

// A page on its way over, in cells that are small enough to look round.
struct TurningPage {
    Painter& painter;
    const Placement& place;
    Rect page, uv;
    float alpha;
    PageRoll roll;

    void Paint(LeafLayer layer) const {
        for (int x = 0; x < kLeafColumns; ++x)
            for (int y = 0; y < kLeafRows; ++y) {
                const Vec2 cell{float(x), float(y)};
                const Vec2 middle = PointAt(ShareOf(cell + Vec2(0.5f, 0.5f)));
                const bool showsFront = roll.AngleAt(middle) <= kPi / 2;
                const bool isLayerOfFront = layer == LeafLayer::Front; // the shadow belongs to the back
                if (showsFront == isLayerOfFront) PaintCell(layer, cell);
            }
    }

    void PaintCell(LeafLayer layer, Vec2 cell) const {
        constexpr Vec2 kCorners[] = {{0, 0}, {0, 1}, {1, 1}, {1, 0}};
        constexpr uint32_t kTriangles[] = {0, 1, 2, 0, 2, 3};
        const Painter::Mesh mesh = painter.Add(std::size(kCorners), std::size(kTriangles));
        for (size_t i = 0; i < std::size(kCorners); ++i)
            mesh.vertices[i] = CornerOf(layer, ShareOf(cell + kCorners[i]));
        for (size_t i = 0; i < std::size(kTriangles); ++i) mesh.indices[i] = mesh.first + kTriangles[i];
    }

    Vertex CornerOf(LeafLayer layer, Vec2 share) const {
        const Vec2 point = PointAt(share);
        Vec2 seenAt = roll.Bend(point);
        if (layer == LeafLayer::Shadow) seenAt = seenAt + Vec2(0.3f, -0.2f) * roll.HeightAt(point);
        const Painter::Colors shade = ShadeOfLeaf(painter, layer, roll.AngleAt(point), alpha);
        const Vec2 ofPicture{uv.x + share.x * uv.width, uv.y + (1 - share.y) * uv.height};
        return {place.ToWorld(seenAt), ofPicture, shade.color, shade.glow};
    }

    // Both of the page's sides count from 0 to 1.
    static Vec2 ShareOf(Vec2 cell) { return cell * Vec2(1.f / kLeafColumns, 1.f / kLeafRows); }
    Vec2 PointAt(Vec2 share) const { return page.Min() + share * Vec2(page.width, page.height); }
};

void PaintFlatPage(Painter& painter, const Placement& place, const Rect& page, const Rect& uv, float alpha) {
    const Vec2 upperLeft{page.x, page.Max().y}, lowerRight{page.Max().x, page.y};
    painter.Quad(
        {place.ToWorld(page.Min()), place.ToWorld(upperLeft), place.ToWorld(page.Max()), place.ToWorld(lowerRight)},
        {1, 1, 1, alpha}, uv);
}
}

// Paints the page flat, or rolled over as far as it is turned.
void PageLeaf::Paint(Painter& painter, const Placement& place, float alpha) {
    Texture* picture = sprite ? sprite->GetTexture() : texture.Get();
    if (!picture) return;
    const Rect page = GetRect().Local();
    const Rect uv = sprite ? sprite->uv : part;
    painter.Use(picture, material.Get());
    const bool isFlat = turned <= 0;
    if (isFlat) return PaintFlatPage(painter, place, page, uv, alpha);
    const TurningPage turning{painter, place, page, uv, alpha, PageRoll(page, std::min(turned, 1.f))};
    for (const LeafLayer layer : {LeafLayer::Front, LeafLayer::Shadow, LeafLayer::Back}) turning.Paint(layer);
}
