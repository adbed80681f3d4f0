#include "ui/widgets/figure_image.h"

#include "engine/render/sprite_renderer.h"

COMPONENT(FigureImage)

namespace {
constexpr float kBlankPart = 0.05f; // world units: a blank picture is one pixel, somewhere on its sheet

const Sprite& PencilTwinOf(const Sprite& sprite) {
    static std::string name; // keeps its memory from call to call
    name.assign(sprite.name).append("@sketch");
    return Sprite::Exists(name) ? *Sprite::Find(name) : sprite;
}
}

// Asks each object's own switch, because nothing in a template is active.
void FigureImage::CollectParts(const SceneObject& object, size_t figure) {
    if (!object.IsActiveSelf()) return;
    object.VisitComponents<SpriteRenderer>([&](const SpriteRenderer& renderer) {
        if (renderer.IsEnabled() && renderer.sprite && renderer.color.a * renderer.materialColor.a > 0)
            parts_.push_back({&renderer, figure, parts_.size()});
    });
    object.EachChild([&](const SceneObject& child) { CollectParts(child, figure); });
}

void FigureImage::Paint(Painter& painter, const Placement& place, float alpha) {
    parts_.clear();
    for (size_t i = 0; i < figures.size(); ++i)
        if (figures[i]) CollectParts(*figures[i], figures.size() - i); // the first figure stands in front
    std::ranges::sort(parts_, {},
                      [](const Part& part) { return std::tuple(part.figure, part.renderer->order, part.number); });

    Vec2 least{INFINITY, INFINITY}, most{-INFINITY, -INFINITY};
    for (const Part& part : parts_) {
        const Rect& area = part.renderer->sprite->area;
        if (area.width < kBlankPart) continue;
        for (float x : {area.x, area.x + area.width})
            for (float y : {area.y, area.y + area.height}) {
                const Vec3 corner = part.renderer->Object().World().ToWorld({x, y});
                least = {std::min(least.x, corner.x), std::min(least.y, corner.y)};
                most = {std::max(most.x, corner.x), std::max(most.y, corner.y)};
            }
    }
    const Vec2 covered = most - least, middle = (least + most) / 2;
    if (covered.x <= 0 || covered.y <= 0) return;
    const Rect box = GetRect().Local();
    const float zoom =
        halfHeight > 0 ? box.height / (2 * halfHeight) : std::min(box.width / covered.x, box.height / covered.y);

    const auto onScreen = [&](Vec2 way) { return (place.xAxis * way.x + place.yAxis * way.y) * zoom; };
    for (const Part& part : parts_) {
        const SpriteRenderer& renderer = *part.renderer;
        const Placement& inWorld = renderer.Object().World();
        Placement shown;
        shown.position = place.ToWorld(box.Center() + (Vec2(inWorld.position) - middle) * zoom);
        shown.xAxis = onScreen(inWorld.xAxis);
        shown.yAxis = onScreen(inWorld.yAxis);
        Color shade = FinalColor() * renderer.color * renderer.materialColor;
        shade.a *= alpha;
        painter.Draw(inPencil ? PencilTwinOf(*renderer.sprite) : *renderer.sprite, shown, shade, material.Get());
    }
}
