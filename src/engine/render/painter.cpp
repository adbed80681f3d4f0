#include "engine/render/painter.h"

#include "engine/objects/class_info.h"

namespace {
constexpr float kLarge = 100 * 100;     // pixels: such a picture is worth a batch of its own
constexpr float kTexelsPerPixel = 1.4f; // up to there the shaders' step towards larger sizes leads to the full one

std::vector<Drawable*> liveDrawables;

uint32_t ToBytes(float r, float g, float b, float a) {
    auto byte = [](float value) { return uint32_t(std::clamp(value, 0.f, 1.f) * 255 + 0.5f); };
    return byte(r) | byte(g) << 8 | byte(b) << 16 | byte(a) << 24;
}

// Returns the part of a texture between two points of the picture, which count from 0 to 1 from its lower left corner.
Rect PartOfTexture(const Rect& uv, Vec2 lowerLeft, Vec2 upperRight) {
    return {uv.x + uv.width * lowerLeft.x, uv.y + uv.height * (1 - upperRight.y),
            uv.width * (upperRight.x - lowerLeft.x), uv.height * (upperRight.y - lowerLeft.y)};
}

// Returns where a rectangle in the world lies in the picture, in pixels.
Rect ToPixels(const Rect& area, float depth, const View& view) {
    const Vec2 size{float(view.width), float(view.height)};
    const Vec2 from = view.ToViewport({area.Min(), depth}) * size, to = view.ToViewport({area.Max(), depth}) * size;
    return {from.x, from.y, to.x - from.x, to.y - from.y};
}

// Returns what the card needs to know to draw with a texture and material. Only lit and distorted pictures have a
// shader of their own: the other looks differ in the colours of their corners, so they share batches.
Painter::Paint PaintFor(Texture* texture, const Material* material) {
    Painter::Paint paint;
    paint.texture = texture;
    if (!material) return paint;
    if (material->texture) paint.texture = material->texture.Get();
    if (material->shader == Shader::TorvexLit) paint.second = material->GetTexture("_LightTexture").Get();
    if (material->shader == Shader::Distortion) {
        paint.texture = material->GetTexture("_RenderTexture").Get();
        paint.second = material->GetTexture("_DistortionTexture").Get();
    }
    if (paint.second) paint.shader = material->shader; // without the second picture there is no light or distortion
    return paint;
}
}

COMPONENT(Drawable)

// Where a picture lies: its lower left corner, and its lower and left edges from there.
struct Painter::Outline {
    Vec2 corner, right, up;
    float depth;

    bool IsUpright() const { return right.y == 0 && up.x == 0; }
    bool Meets(const Rect& seen) const {
        const float mostLeft = corner.x + std::min(right.x, 0.f) + std::min(up.x, 0.f);
        const float mostRight = corner.x + std::max(right.x, 0.f) + std::max(up.x, 0.f);
        const float lowest = corner.y + std::min(right.y, 0.f) + std::min(up.y, 0.f);
        const float highest = corner.y + std::max(right.y, 0.f) + std::max(up.y, 0.f);
        const bool isBeside = mostRight < seen.x || mostLeft > seen.x + seen.width;
        const bool isAboveOrBelow = highest < seen.y || lowest > seen.y + seen.height;
        return !isBeside && !isAboveOrBelow;
    }
};

std::vector<Drawable*>& Drawable::Live() {
    return liveDrawables;
}

void Drawable::GoLive() {
    place_ = liveDrawables.size();
    liveDrawables.push_back(this);
}

// Takes it off the list of what is drawn. The last one there gets its place, so that no other has to move.
void Drawable::GoDark() {
    liveDrawables[place_] = liveDrawables.back();
    liveDrawables[place_]->place_ = place_;
    liveDrawables.pop_back();
}

void Painter::Begin(const View& view, bool isScreen) {
    view_ = view;
    isScreen_ = isScreen;
    hidden_.Begin(view);
    place_ = 0;
    vertices.clear();
    indices.clear();
    batches.clear();
    nextBatch_ = {};
    canExtendBatch_ = false;
    look_ = Shader::Unlit;
    tint_ = {};
    visibleDepth_ = std::numeric_limits<float>::quiet_NaN(); // equals no depth, so Visible begins anew
}

// Sets what is drawn with from now on. What IsFullSize and IsSolid say of it lets the renderer draw faster.
void Painter::Use(Texture* texture, const Material* material, bool isFullSize, bool isSolid) {
    SetLook(material);
    Paint paint = PaintFor(texture, material);
    paint.isFullSize = isFullSize;
    paint.isSolid = isFullSize && isSolid;                  // smaller sizes mix in what lies beside the picture
    if (paint != nextBatch_.paint) canExtendBatch_ = false; // all of a batch is drawn with the same paint
    nextBatch_.paint = paint;
}

// Remembers what the material does to colours, for Pack.
void Painter::SetLook(const Material* material) {
    constexpr float kWhiteness = 0.45f; // so a flash of 2 is nearly white
    look_ = material ? material->shader : Shader::Unlit;
    tint_ = material ? material->color : Color();
    if (look_ == Shader::Flash) white_ = std::clamp(material->GetFloat("_ColorMultiply") * kWhiteness, 0.f, 1.f);
}

// Returns whether no smaller size of the texture is needed. Small pictures say no: a batch of their own isn't worth it.
bool Painter::IsFullSize(const Texture& texture, const Rect& uv, Vec2 size, float depth) const {
    const Vec2 pixels = size * (float(view_.height) / 2 / view_.HalfAt(depth).y);
    const bool isLarge = pixels.x * pixels.y > kLarge;
    const Vec2 texels{uv.width * float(texture.width), uv.height * float(texture.height)};
    return isLarge && texels.x <= pixels.x * kTexelsPerPixel && texels.y <= pixels.y * kTexelsPerPixel;
}

bool Painter::IsSolid(const Sprite& sprite, Color color, const Material* material) {
    const bool mayMaterialBeClear =
        material && (material->color.a < 1 || material->texture || material->shader == Shader::Additive);
    return sprite.isOpaque && color.a >= 1 && !mayMaterialBeClear;
}

// From now on only what lies in this rectangle is drawn. On the screen it is given in pixels, and else as it lies in
// the world at this depth.
void Painter::SetClip(const std::optional<Rect>& clip, float depth) {
    canExtendBatch_ = false;
    if (clip && !isScreen_)
        nextBatch_.clip = ToPixels(*clip, depth, view_);
    else
        nextBatch_.clip = clip;
}

const Rect& Painter::Visible(float depth) {
    if (depth != visibleDepth_) visible_ = view_.Visible(depth);
    visibleDepth_ = depth;
    return visible_;
}

// Copies a part of the picture, from 0 to 1 on both axes, as it is before anything else is drawn.
void Painter::CopyPicture(RenderTexture& into, const Rect& part) {
    const Vec2 size{float(view_.width), float(view_.height)};
    Batch batch{};
    batch.copy = &into;
    batch.clip = {part.x * size.x, part.y * size.y, part.width * size.x, part.height * size.y};
    batches.push_back(batch);
    canExtendBatch_ = false;
}

// Returns the part of the picture, from 0 to 1, in which something was drawn.
Rect Painter::UsedPart() const {
    if (vertices.empty()) return {};
    Vec2 min{1, 1}, max;
    for (const Vertex& vertex : vertices) {
        const Vec2 at = view_.ToViewport(vertex.position);
        min = {std::min(min.x, at.x), std::min(min.y, at.y)};
        max = {std::max(max.x, at.x), std::max(max.y, at.y)};
    }
    min = {std::max(min.x, 0.f), std::max(min.y, 0.f)}; // what lies outside of the picture doesn't count
    max = {std::min(max.x, 1.f), std::min(max.y, 1.f)};
    return {min.x, min.y, std::max(max.x - min.x, 0.f), std::max(max.y - min.y, 0.f)};
}

bool Painter::IsSeen(const HiddenParts::Area& area, float depth) {
    const Rect& seen = Visible(depth);
    const bool isInView = area.min.x < seen.x + seen.width && area.min.y < seen.y + seen.height &&
                          area.max.x > seen.x && area.max.y > seen.y;
    return isInView && !hidden_.IsHidden(place_, area, depth);
}

// Returns a colour as the shader needs it for the material in use. A picture covers what is behind it as far as the
// colour's alpha says. With an alpha of 0 it is only added to it.
Painter::Colors Painter::Pack(Color color) const {
    constexpr uint32_t kNoGlow = 0;
    const Color c = color * tint_;
    const float r = c.r * c.a, g = c.g * c.a, b = c.b * c.a;
    if (look_ == Shader::Additive) return {ToBytes(r, g, b, 0), kNoGlow};
    if (look_ != Shader::Flash) return {ToBytes(r, g, b, c.a), kNoGlow};
    // White takes the place of a part of the colours.
    const float rest = 1 - white_, white = white_ * c.a;
    return {ToBytes(r * rest, g * rest, b * rest, c.a), ToBytes(white, white, white, 0)};
}

// Makes room for a mesh, which the caller fills in before the next call.
Painter::Mesh Painter::Add(size_t vertexCount, size_t indexCount) {
    if (!canExtendBatch_) {
        nextBatch_.firstVertex = uint32_t(vertices.size());
        nextBatch_.firstIndex = uint32_t(indices.size());
        nextBatch_.vertexCount = nextBatch_.indexCount = 0;
        batches.push_back(nextBatch_);
        canExtendBatch_ = true;
    }
    batches.back().vertexCount += uint32_t(vertexCount);
    batches.back().indexCount += uint32_t(indexCount);
    size_t first = vertices.size(), firstIndex = indices.size();
    vertices.resize(first + vertexCount);
    indices.resize(firstIndex + indexCount);
    return {{vertices.data() + first, vertexCount}, {indices.data() + firstIndex, indexCount}, uint32_t(first)};
}

// Adds two triangles. The corners come from the lower left one clockwise, and `uv` counts from the top.
void Painter::Quad(const std::array<Vec3, 4>& corners, Color color, const Rect& uv) {
    Colors packed = Pack(color);
    Mesh mesh = Add(4, 6);
    const Vec2 at[] = {{uv.x, uv.y + uv.height}, {uv.x, uv.y}, {uv.x + uv.width, uv.y}, uv.Max()};
    for (size_t i = 0; i < 4; ++i) mesh.vertices[i] = {corners[i], at[i], packed.color, packed.glow};
    constexpr uint32_t kOrder[] = {0, 1, 2, 0, 2, 3};
    for (size_t i = 0; i < 6; ++i) mesh.indices[i] = mesh.first + kOrder[i];
}

void Painter::Quad(const Rect& area, Color color, const Rect& uv, float depth) {
    Vec2 min = area.Min(), max = area.Max();
    Quad({Vec3(min, depth), Vec3(min.x, max.y, depth), Vec3(max, depth), Vec3(max.x, min.y, depth)}, color, uv);
}

// Draws what can be seen of an upright picture, strip by strip. Of a mirrored one `lowerLeft` lies on the right.
void Painter::SeenQuad(Vec3 lowerLeft, Vec3 upperRight, Color color, const Rect& uv) {
    const auto [left, right] = std::minmax({lowerLeft.x, upperRight.x});
    const auto [bottom, top] = std::minmax({lowerLeft.y, upperRight.y});
    const float depth = lowerLeft.z;
    for (const HiddenParts::Area& strip : hidden_.Seen(place_, {{left, bottom}, {right, top}}, depth))
        DrawStrip(strip, lowerLeft, upperRight, color, uv);
}

// Draws a strip of a picture. The corners are the whole picture's as it was painted, before it was mirrored.
void Painter::DrawStrip(const HiddenParts::Area& strip, Vec3 lowerLeft, Vec3 upperRight, Color color, const Rect& uv) {
    float left = strip.min.x, right = strip.max.x, bottom = strip.min.y, top = strip.max.y;
    const bool isMirrored = upperRight.x < lowerLeft.x, isUpsideDown = upperRight.y < lowerLeft.y;
    if (isMirrored) std::swap(left, right); // what was painted on the left lies on the right now
    if (isUpsideDown) std::swap(bottom, top);

    const float depth = lowerLeft.z, width = upperRight.x - lowerLeft.x, height = upperRight.y - lowerLeft.y;
    const Vec2 from{(left - lowerLeft.x) / width, (bottom - lowerLeft.y) / height};
    const Vec2 to{(right - lowerLeft.x) / width, (top - lowerLeft.y) / height};
    Quad({Vec3(left, bottom, depth), Vec3(left, top, depth), Vec3(right, top, depth), Vec3(right, bottom, depth)},
         color, PartOfTexture(uv, from, to));
}

// Draws a piece of a sprite with the texture in use. Of an upright one only what can be seen is painted.
void Painter::DrawPiece(const std::array<Vec3, 4>& corners, bool isUpright, Color color, const Rect& uv) {
    const Vec3 &lowerLeft = corners[0], &upperRight = corners[2];
    if (isUpright)
        SeenQuad(lowerLeft, upperRight, color, uv);
    else
        Quad(corners, color, uv);
}

// Painting clear parts takes as long as any others. `drawnParts` has a bit for each part, row by row from the top.
void Painter::DrawWithoutClearParts(const Sprite& sprite, const Outline& outline, Color color) {
    constexpr int kParts = Sprite::kParts; // in each row and column
    // Neighbours share their corners to the last digit, so that nothing shines through between them.
    const auto at = [&](int column, int row) {
        const Vec2 right = outline.right * (float(column) / kParts), up = outline.up * (float(kParts - row) / kParts);
        return Vec3(outline.corner + right + up, outline.depth);
    };
    const Rect& uv = sprite.uv;
    const float width = uv.width / kParts, height = uv.height / kParts;
    for (int row = 0; row < kParts; ++row)
        for (int column = 0; column < kParts; ++column) {
            const bool isClear = !(sprite.drawnParts >> (row * kParts + column) & 1);
            if (isClear) continue;
            const Rect part{uv.x + width * float(column), uv.y + height * float(row), width, height};
            DrawPiece({at(column, row + 1), at(column, row), at(column + 1, row), at(column + 1, row + 1)},
                      outline.IsUpright(), color, part);
        }
}

// Draws a sprite, or a part of its texture, into an area of the placement.
void Painter::Draw(const Sprite& sprite, const Rect& area, const Rect& uv, const Placement& placement, Color color,
                   const Material* material) {
    const Vec2 right = placement.xAxis * area.width, up = placement.yAxis * area.height;
    const Vec2 corner = Vec2(placement.position) + placement.xAxis * area.x + placement.yAxis * area.y;
    const float depth = placement.position.z;
    const Outline outline{corner, right, up, depth};
    const bool isFlat = right.Cross(up) == 0;
    if (isFlat || !outline.Meets(Visible(depth))) return;
    Texture* texture = sprite.GetTexture();
    if (!texture) return; // it is still being read
    Use(texture, material, IsFullSize(*texture, uv, {right.Length(), up.Length()}, depth),
        IsSolid(sprite, color, material));

    const bool hasClearParts = sprite.drawnParts != ~uint64_t();
    const bool isWholeSprite = uv == sprite.uv; // of others nobody knows which parts are clear
    if (hasClearParts && isWholeSprite)
        DrawWithoutClearParts(sprite, outline, color);
    else
        DrawPiece({Vec3(corner, depth), Vec3(corner + up, depth), Vec3(corner + right + up, depth),
                   Vec3(corner + right, depth)},
                  outline.IsUpright(), color, uv);
}
