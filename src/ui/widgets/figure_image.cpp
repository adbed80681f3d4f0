#include "ui/widgets/figure_image.h"

#include "engine/render/sprite_renderer.h"

COMPONENT(FigureImage)

namespace {
constexpr float kBlankPart = 0.05f; // world units: a blank picture is one pixel, somewhere on its sheet

// Returns the sketch of a sprite, or the sprite itself if nobody has drawn one.
const Sprite& PencilTwinOf(const Sprite& sprite) {
    static std::string name; // keeps its memory from call to call
    name.assign(sprite.name).append("@sketch");
    return Sprite::Exists(name) ? *Sprite::Find(name) : sprite;
}

std::array<Vec2, 4> CornersOf(const Rect& rect) {
    return {rect.Min(), rect.Max(), Vec2(rect.x, rect.Max().y), Vec2(rect.Max().x, rect.y)};
}

// Shows the world on a widget, so that `middleOfWorld` lies at `middleOfWidget`.
struct WorldOnWidget {
    const Placement& widget;
    Vec2 middleOfWidget, middleOfWorld;
    float zoom; // widget units for a world unit

    Placement Show(const Placement& inWorld) const {
        Placement shown;
        const Vec2 fromMiddle = Vec2(inWorld.position) - middleOfWorld;
        shown.position = widget.ToWorld(middleOfWidget + fromMiddle * zoom);
        shown.xAxis = ShowAxis(inWorld.xAxis);
        shown.yAxis = ShowAxis(inWorld.yAxis);
        return shown;
    }

private:
    Vec2 ShowAxis(Vec2 axis) const { return (widget.xAxis * axis.x + widget.yAxis * axis.y) * zoom; }
};
}

// Lists the sprites that can be seen of an object and all below it. Each object's own switch is asked, because nothing
// in a template is active.
void FigureImage::CollectParts(const SceneObject& object, size_t figure) {
    if (!object.IsActiveSelf()) return;
    object.VisitComponents<SpriteRenderer>([&](const SpriteRenderer& renderer) {
        const bool isSeen = renderer.IsEnabled() && renderer.sprite && renderer.color.a * renderer.materialColor.a > 0;
        if (isSeen) parts_.push_back({&renderer, figure, parts_.size()});
    });
    object.EachChild([&](const SceneObject& child) { CollectParts(child, figure); });
}

// Draws what can be seen of all figures, from back to front, around the widget's middle.
void FigureImage::Paint(Painter& painter, const Placement& place, float alpha) {
    FindParts();
    const Area covered = CoveredArea(); // by these parts
    const Vec2 size = covered.most - covered.least;
    const bool isNothingSeen = size.x <= 0 || size.y <= 0;
    if (isNothingSeen) return;
    const WorldOnWidget view{.widget = place,
                             .middleOfWidget = GetRect().Local().Center(),
                             .middleOfWorld = (covered.least + covered.most) / 2,
                             .zoom = ZoomFor(size)};
    for (const Part& part : parts_) {
        const SpriteRenderer& renderer = *part.renderer;
        const Sprite& sprite = inPencil ? PencilTwinOf(*renderer.sprite) : *renderer.sprite;
        Color shade = FinalColor() * renderer.color * renderer.materialColor;
        shade.a *= alpha;
        painter.Draw(sprite, view.Show(renderer.Object().World()), shade, material.Get());
    }
}

// Returns how many widget units show one unit of the world. Unless `halfHeight` decides that, the figures just fit in.
float FigureImage::ZoomFor(Vec2 sizeOfFigures) const {
    const Rect box = GetRect().Local();
    if (halfHeight > 0) return box.height / (2 * halfHeight);
    return std::min(box.width / sizeOfFigures.x, box.height / sizeOfFigures.y);
}

// Lists the sprites of all figures from back to front. The first figure stands in front.
void FigureImage::FindParts() {
    parts_.clear();
    for (size_t i = 0; i < figures.size(); ++i)
        if (figures[i]) CollectParts(*figures[i], figures.size() - i);
    std::ranges::sort(parts_, {},
                      [](const Part& part) { return std::tuple(part.figure, part.renderer->order, part.number); });
}

// Returns the area of the world that the sprites cover.
FigureImage::Area FigureImage::CoveredArea() const {
    Area covered{{INFINITY, INFINITY}, {-INFINITY, -INFINITY}};
    for (const Part& part : parts_) {
        const Rect& drawn = part.renderer->sprite->area;
        if (drawn.width < kBlankPart) continue;
        const Placement& inWorld = part.renderer->Object().World();
        for (const Vec2 corner : CornersOf(drawn)) {
            const Vec3 point = inWorld.ToWorld(corner);
            covered.least = {std::min(covered.least.x, point.x), std::min(covered.least.y, point.y)};
            covered.most = {std::max(covered.most.x, point.x), std::max(covered.most.y, point.y)};
        }
    }
    return covered;
}
