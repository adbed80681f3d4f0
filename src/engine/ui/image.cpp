#include "engine/ui/image.h"

#include "engine/render/painter.h"
#include "engine/ui/canvas.h"

COMPONENT(Image)
COMPONENT(RawImage)

namespace {
// Three stretches of one axis: two edges that keep their size and the middle.
struct Cuts {
    float part[4], place[4];
    Cuts(float lowEdge, float highEdge, float native, float from, float length) {
        float shrink = lowEdge + highEdge > length ? length / (lowEdge + highEdge) : 1;
        part[0] = 0, part[3] = 1;
        part[1] = native > 0 ? lowEdge / native : 0, part[2] = native > 0 ? 1 - highEdge / native : 1;
        place[0] = from, place[3] = from + length;
        place[1] = from + lowEdge * shrink, place[2] = from + length - highEdge * shrink;
    }
};

// Puts parts of one picture onto the screen. Parts count from 0 to 1 in the picture as it was drawn, from its lower
// left corner; what was cut off around it is left empty.
class PictureParts {
public:
    PictureParts(Painter& painter, const Placement& place, Color color, const Sprite* sprite)
        : painter_(painter), place_(place), color_(color) {
        if (!sprite) return;
        uv_ = sprite->uv;
        if (sprite->picture.width > 0 && sprite->picture.height > 0)
            drawn_ = {(sprite->area.x - sprite->picture.x) / sprite->picture.width,
                      (sprite->area.y - sprite->picture.y) / sprite->picture.height,
                      sprite->area.width / sprite->picture.width, sprite->area.height / sprite->picture.height};
    }

    void Put(const Rect& part, const Rect& onto) const {
        if (part.width <= 0 || part.height <= 0) return;
        // The corners of what was drawn of this part.
        const Vec2 low{std::max(part.x, drawn_.x), std::max(part.y, drawn_.y)};
        const Vec2 high{std::min(part.Max().x, drawn_.Max().x), std::min(part.Max().y, drawn_.Max().y)};
        const bool isEmpty = low.x >= high.x || low.y >= high.y;
        if (isEmpty) return;

        const auto toWidget = [&](Vec2 inPicture) {
            return Vec2{onto.x + (inPicture.x - part.x) / part.width * onto.width,
                        onto.y + (inPicture.y - part.y) / part.height * onto.height};
        };
        const Vec2 min = toWidget(low), max = toWidget(high);
        const Vec2 uvLow = Uv(low), uvHigh = Uv(high); // from the top left, so the lower corner has the larger y
        painter_.Quad({place_.ToWorld(min), place_.ToWorld(Vec2{min.x, max.y}), place_.ToWorld(max),
                       place_.ToWorld(Vec2{max.x, min.y})},
                      color_, {uvLow.x, uvHigh.y, uvHigh.x - uvLow.x, uvLow.y - uvHigh.y});
    }

    // The border's fields are its left, bottom, right and top edge.
    void PutSliced(const Rect& border, Vec2 native, const Rect& onto) const {
        const Cuts x(border.x, border.width, native.x, onto.x, onto.width);
        const Cuts y(border.y, border.height, native.y, onto.y, onto.height);
        for (int i = 0; i < 3; ++i)
            for (int j = 0; j < 3; ++j)
                Put({x.part[i], y.part[j], x.part[i + 1] - x.part[i], y.part[j + 1] - y.part[j]},
                    {x.place[i], y.place[j], x.place[i + 1] - x.place[i], y.place[j + 1] - y.place[j]});
    }

    void PutTiles(Vec2 native, const Rect& onto) const {
        if (native.x < 1 || native.y < 1) return;
        for (float x = 0; x < onto.width; x += native.x)
            for (float y = 0; y < onto.height; y += native.y) {
                const Vec2 piece{std::min(native.x, onto.width - x), std::min(native.y, onto.height - y)};
                Put({0, 0, piece.x / native.x, piece.y / native.y}, {onto.x + x, onto.y + y, piece.x, piece.y});
            }
    }

    // Puts as much of the picture as `amount` says, from 0 to 1, beginning at the side that `fill` names.
    void PutFilled(Image::Fill fill, float amount, const Rect& onto) const {
        using Fill = Image::Fill;
        if (fill == Fill::Clockwise || fill == Fill::CounterClockwise) {
            constexpr float kTop = 90, kHalf = 0.5f; // a wedge is half of the circle at most
            const float way = fill == Fill::Clockwise ? -1 : 1;
            for (float from = 0; from < amount; from += kHalf) {
                const float begin = kTop + way * 360 * from;
                const float end = kTop + way * 360 * std::min(from + kHalf, amount);
                PutWedge(onto, std::min(begin, end), std::max(begin, end));
            }
            return;
        }
        const bool isLevel = fill == Fill::LeftToRight || fill == Fill::RightToLeft;
        Rect part{0, 0, isLevel ? amount : 1, isLevel ? 1 : amount};
        if (fill == Fill::RightToLeft) part.x = 1 - amount;
        if (fill == Fill::TopToBottom) part.y = 1 - amount;
        Put(part, {onto.x + part.x * onto.width, onto.y + part.y * onto.height, part.width * onto.width,
                   part.height * onto.height});
    }

private:
    struct Polygon {
        std::array<Vec2, 8> corners;
        size_t count = 0;
        void Add(Vec2 corner) {
            corners[count] = corner;
            ++count;
        }
    };

    // Draws a piece of pie around the middle of the picture. Angles in degrees, at most 180 between them.
    void PutWedge(const Rect& onto, float fromAngle, float toAngle) const {
        const Vec2 min = drawn_.Min(), max = drawn_.Max();
        const Polygon whole{{min, Vec2{min.x, max.y}, max, Vec2{max.x, min.y}}, 4};
        const Polygon wedge = LeftOf(toAngle + 180, LeftOf(fromAngle, whole, onto), onto);
        if (wedge.count < 3) return;

        Painter::Mesh mesh = painter_.Add(wedge.count, (wedge.count - 2) * 3);
        const Painter::Colors packed = painter_.Pack(color_);
        for (size_t i = 0; i < wedge.count; ++i) {
            const Vec2 corner = wedge.corners[i];
            mesh.vertices[i] = {place_.ToWorld(onto.Min() + corner * onto.Max() - corner * onto.Min()), Uv(corner),
                                packed.color, packed.glow};
        }
        // All triangles share the first corner.
        for (uint32_t i = 0; i + 2 < wedge.count; ++i) {
            mesh.indices[i * 3] = mesh.first;
            mesh.indices[i * 3 + 1] = mesh.first + i + 1;
            mesh.indices[i * 3 + 2] = mesh.first + i + 2;
        }
    }

    // Returns what lies to the left of a line through the middle of the picture, seen in the direction of `angle`.
    static Polygon LeftOf(float angle, const Polygon& polygon, const Rect& onto) {
        const Vec2 way{std::cos(angle * kDegrees), std::sin(angle * kDegrees)};
        Polygon kept;
        for (size_t i = 0; i < polygon.count; ++i) {
            const Vec2 corner = polygon.corners[i], next = polygon.corners[(i + 1) % polygon.count];
            const float side = Side(way, corner, onto), nextSide = Side(way, next, onto); // above 0 on the left
            if (side >= 0) kept.Add(corner);
            const bool crossesLine = side * nextSide < 0;
            if (crossesLine) kept.Add(corner + (next - corner) * (side / (side - nextSide)));
        }
        return kept;
    }

    static float Side(Vec2 way, Vec2 corner, const Rect& onto) {
        return way.Cross((corner - Vec2{0.5f, 0.5f}) * Vec2{onto.width, onto.height});
    }
    Vec2 Uv(Vec2 p) const {
        return {uv_.x + (p.x - drawn_.x) / drawn_.width * uv_.width,
                uv_.y + (1 - (p.y - drawn_.y) / drawn_.height) * uv_.height};
    }

    Painter& painter_;
    const Placement& place_;
    Color color_;
    Rect uv_{0, 0, 1, 1}, drawn_{0, 0, 1, 1};
};
}

namespace {
// Returns the largest rectangle of the picture's shape that fits in, in the middle.
Rect FitInto(const Rect& room, Vec2 picture) {
    const float scale = std::min(room.width / picture.x, room.height / picture.y);
    const Vec2 leftOver = Vec2{room.width, room.height} - picture * scale;
    return {room.x + leftOver.x / 2, room.y + leftOver.y / 2, picture.x * scale, picture.y * scale};
}
}

void Image::GoLive() {
    if (!GetComponent<UiRect>()) SetNativeSize();
}

void Image::SetNativeSize() {
    if (const Sprite* shown = Shown()) GetRect().SetSize(shown->NativeSize());
}

Vec2 Image::PreferredSize() const {
    const Sprite* shown = Shown();
    return shown ? shown->NativeSize() : Vec2();
}

const Sprite* Image::Shown() const {
    return overrideSprite ? overrideSprite.Get() : sprite.Get();
}

// Without a picture it paints an area of its colour.
void Image::Paint(Painter& painter, const Placement& place, float alpha) {
    Color shade = FinalColor();
    shade.a *= alpha;
    if (shade.a <= 0) return;
    const Sprite* shown = Shown();
    Texture* texture = shown ? shown->GetTexture() : nullptr;
    const bool isStillRead = shown && !texture;
    if (isStillRead) return;
    painter.Use(texture, material.Get());

    Rect onto = GetRect().Local();
    const Vec2 native = shown ? shown->NativeSize() : onto.Max() - onto.Min();
    const bool hasSize = native.x > 0 && native.y > 0;
    if (keepAspect && hasSize) onto = FitInto(onto, native);
    const PictureParts parts(painter, place, shade, shown);
    switch (kind) {
    case Kind::Simple: return parts.Put({0, 0, 1, 1}, onto);
    case Kind::Sliced: return parts.PutSliced(border, native, onto);
    case Kind::Tiled: return parts.PutTiles(native, onto);
    case Kind::Filled: return parts.PutFilled(fill, std::clamp(fillAmount, 0.f, 1.f), onto);
    }
}

void RawImage::Paint(Painter& painter, const Placement& place, float alpha) {
    Color shade = FinalColor();
    shade.a *= alpha;
    if (!texture || shade.a <= 0) return;
    painter.Use(texture.Get(), material.Get());
    Rect r = GetRect().Local();
    painter.Quad({place.ToWorld(r.Min()), place.ToWorld(Vec2{r.x, r.Max().y}), place.ToWorld(r.Max()),
                  place.ToWorld(Vec2{r.Max().x, r.y})},
                 shade, part);
}
