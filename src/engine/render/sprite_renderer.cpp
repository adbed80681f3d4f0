#include "engine/render/sprite_renderer.h"

COMPONENT(SpriteRenderer)

namespace {
constexpr int kMostTiles = 1000; // a tiny picture over a large area would else fill the memory

int TileCount(float length, float step) {
    return std::clamp(int(std::ceil(length / std::max(step, 1e-3f) - 1e-3f)), 1, kMostTiles);
}

// Returns the whole repeated area, with the pivot where the single picture has it.
Rect TiledArea(const Sprite& sprite, Vec2 size) {
    const Rect& picture = sprite.picture;
    return {picture.x / picture.width * size.x, picture.y / picture.height * size.y, size.x, size.y};
}

// One copy of a repeated picture.
struct Tile {
    Rect area, uv; // where it is drawn, and from which part of the texture
};

// Returns the copy that lies so far from the picture itself. It is cut off where the repeated area ends, and missing if
// nothing is left of it.
std::optional<Tile> TileAt(Vec2 shift, const Sprite& sprite, Vec2 endOfArea) {
    const Vec2 from = sprite.area.Min() + shift, uncutEnd = sprite.area.Max() + shift;
    const Vec2 end{std::min(uncutEnd.x, endOfArea.x), std::min(uncutEnd.y, endOfArea.y)};
    if (end.x <= from.x || end.y <= from.y) return std::nullopt;
    const Vec2 shareLeft = (end - from) * Vec2(1 / sprite.area.width, 1 / sprite.area.height);
    const Rect& uv = sprite.uv;
    return Tile{{from.x, from.y, end.x - from.x, end.y - from.y},
                {uv.x, uv.y + uv.height * (1 - shareLeft.y), uv.width * shareLeft.x, uv.height * shareLeft.y}};
}

// Repeats a picture over an area of that size, row by row from its lower left corner.
void DrawTiles(Painter& painter, const Sprite& sprite, const Placement& placement, Vec2 size, Color color,
               const Material* material) {
    const Rect whole = TiledArea(sprite, size);
    const Vec2 step{sprite.picture.width, sprite.picture.height}, toFirst = whole.Min() - sprite.picture.Min();
    for (int row = 0; row < TileCount(size.y, step.y); ++row)
        for (int column = 0; column < TileCount(size.x, step.x); ++column) {
            const auto tile = TileAt(toFirst + step * Vec2(float(column), float(row)), sprite, whole.Max());
            if (tile) painter.Draw(sprite, tile->area, tile->uv, placement, color, material);
        }
}
}

void SpriteRenderer::Draw(Painter& painter) {
    if (!sprite || color.a <= 0) return;
    const Placement& placement = Object().World();
    const bool isTiled = size != Vec2();
    if (isTiled)
        DrawTiles(painter, *sprite, placement, size, color * materialColor, material.Get());
    else
        painter.Draw(*sprite, placement, color * materialColor, material.Get());
}

const std::string& SpriteRenderer::MaterialName() const {
    static const std::string kStandard = "Sprites-Default";
    return material ? material->name : kStandard;
}

// Returns the upright rectangle around the picture as it lies in the world.
Rect SpriteRenderer::Bounds() const {
    const Placement& at = Object().World();
    if (!sprite) return {at.position.x, at.position.y, 0, 0};
    const bool isTiled = size != Vec2();
    Rect area = isTiled ? TiledArea(*sprite, size) : sprite->picture;
    Vec2 middle = at.ToWorld(area.Center());
    Vec2 x = at.xAxis * (area.width / 2), y = at.yAxis * (area.height / 2);
    Vec2 half{std::abs(x.x) + std::abs(y.x), std::abs(x.y) + std::abs(y.y)};
    return {middle.x - half.x, middle.y - half.y, half.x * 2, half.y * 2};
}
