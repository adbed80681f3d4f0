#include "engine/render/terrain_renderer.h"

#include "engine/data/bundle.h"
#include "engine/log.h"
#include "engine/render/solid_ground.h"

#include <nlohmann/json.hpp>

COMPONENT(TerrainRenderer)

namespace {
constexpr float kSteep = 0.6f;   // an edge whose normal points less upward than this is no floor any more
constexpr float kRunOut = 0.45f; // units over which a strip gets thinner at its ends

using Edge = TerrainGrowth::Edge;

struct Corner {
    Vec2 at, uv;
};

// Convex pieces that share a picture.
struct Mesh {
    struct Piece {
        size_t first, count; // corners
        HiddenParts::Area area;
    };
    std::vector<Corner> corners;
    std::vector<Piece> pieces;

    void Add(std::span<const Corner> shape) {
        if (shape.size() < 3) return;
        Piece piece{corners.size(), shape.size(), {shape[0].at, shape[0].at}};
        for (const Corner& corner : shape) {
            Vec2 &min = piece.area.min, &max = piece.area.max;
            min = {std::min(min.x, corner.at.x), std::min(min.y, corner.at.y)};
            max = {std::max(max.x, corner.at.x), std::max(max.y, corner.at.y)};
            corners.push_back(corner);
        }
        pieces.push_back(piece);
    }
};

// Draws the pieces that can be seen. Each has at least three corners, and is a fan of triangles that share the first.
void DrawMesh(Painter& painter, const Mesh& mesh, float depth, Painter::Colors colors) {
    for (const Mesh::Piece& piece : mesh.pieces) {
        if (!painter.IsSeen(piece.area, depth)) continue;
        const size_t triangles = piece.count - 2;
        const Painter::Mesh fan = painter.Add(piece.count, triangles * 3);
        for (size_t i = 0; i < piece.count; ++i) {
            const Corner& corner = mesh.corners[piece.first + i];
            fan.vertices[i] = {Vec3(corner.at, depth), corner.uv, colors.color, colors.glow};
        }
        for (size_t i = 0; i < triangles; ++i) {
            fan.indices[i * 3] = fan.first;
            fan.indices[i * 3 + 1] = fan.first + uint32_t(i) + 1;
            fan.indices[i * 3 + 2] = fan.first + uint32_t(i) + 2;
        }
    }
}

float Fraction(float value) {
    return value - std::floor(value);
}

enum class Keep { Above, Below };

// Cuts a convex shape at a height, and returns the part that is to be kept.
std::vector<Vec2> Cut(const std::vector<Vec2>& shape, float height, Keep part) {
    const auto isKept = [&](Vec2 corner) { return (corner.y >= height) == (part == Keep::Above); };
    std::vector<Vec2> kept;
    for (size_t i = 0; i < shape.size(); ++i) {
        const Vec2 from = shape[i], to = shape[(i + 1) % shape.size()];
        if (isKept(from)) kept.push_back(from);
        const bool isEdgeCut = isKept(from) != isKept(to);
        if (isEdgeCut) kept.push_back(Lerp(from, to, (height - from.y) / (to.y - from.y)));
    }
    return kept;
}

// The lower or upper side of rock in an upright slice: how high it is at the slice's left and right end.
struct Side {
    float leftY, rightY;
};

// Adds a side for each edge of the outline that crosses a slice. No corner lies in a slice, so each crosses it whole.
void AddSides(const std::vector<Vec2>& outline, float left, float right, std::vector<Side>& sides) {
    const float middle = (left + right) / 2;
    for (size_t corner = 0; corner < outline.size(); ++corner) {
        const Vec2 from = outline[corner], to = outline[(corner + 1) % outline.size()];
        const bool isCrossing = (from.x < middle) != (to.x < middle);
        if (!isCrossing) continue;
        const float slope = (to.y - from.y) / (to.x - from.x);
        sides.push_back({from.y + slope * (left - from.x), from.y + slope * (right - from.x)});
    }
}

// Returns a corner with what a tile shows there. The tile's own lower left corner is at `tileCorner`.
Corner OnTile(const Sprite& tile, Vec2 tileCorner, Vec2 at) {
    const Vec2 part = (at - tileCorner) * Vec2(1 / tile.picture.width, 1 / tile.picture.height); // 0 to 1, upward
    return {at, {tile.uv.x + tile.uv.width * part.x, tile.uv.y + tile.uv.height * (1 - part.y)}};
}

// Returns the part of a slice that one tile covers. The tile's own lower left corner is at `tileCorner`.
std::vector<Corner> PartOnTile(const std::vector<Vec2>& slice, const Sprite& tile, Vec2 tileCorner) {
    const std::vector<Vec2> aboveBottom = Cut(slice, tileCorner.y, Keep::Above);
    std::vector<Corner> part;
    for (Vec2 at : Cut(aboveBottom, tileCorner.y + tile.picture.height, Keep::Below))
        part.push_back(OnTile(tile, tileCorner, at));
    return part;
}

float DownToMultiple(float value, float step) {
    return std::floor(value / step) * step;
}

// Adds the rock between two sides of a slice from `left` to `right`, one piece for each of the tiles above each other.
void AddSlice(float left, float right, Side low, Side high, const Sprite& tile, Mesh& mesh) {
    const std::vector<Vec2> slice = {{left, low.leftY}, {left, high.leftY}, {right, high.rightY}, {right, low.rightY}};
    const float bottom = std::min(low.leftY, low.rightY), top = std::max(high.leftY, high.rightY);
    const float tileHeight = tile.picture.height;
    const float tileLeft = DownToMultiple((left + right) / 2, tile.picture.width); // no slice lies in two of them
    for (float tileLow = DownToMultiple(bottom, tileHeight); tileLow < top; tileLow += tileHeight)
        mesh.Add(PartOnTile(slice, tile, {tileLeft, tileLow}));
}

HiddenParts::Area AreaAround(const std::vector<Vec2>& corners) {
    HiddenParts::Area area{corners[0], corners[0]};
    for (Vec2 corner : corners) {
        area.min = {std::min(area.min.x, corner.x), std::min(area.min.y, corner.y)};
        area.max = {std::max(area.max.x, corner.x), std::max(area.max.y, corner.y)};
    }
    return area;
}

// Returns where upright cuts go through the rock, from the left: at its ends, at each corner and between two tiles.
std::vector<float> FindCuts(const std::vector<Vec2>& outline, const HiddenParts::Area& rock, float tileWidth) {
    std::vector<float> cuts = {rock.min.x, rock.max.x};
    for (Vec2 corner : outline) cuts.push_back(corner.x);
    for (float x = std::ceil(rock.min.x / tileWidth) * tileWidth; x < rock.max.x; x += tileWidth) cuts.push_back(x);
    std::ranges::sort(cuts);
    return cuts;
}

// Returns the sides of all rock in a slice from below: at the first one rock begins, at the second it ends, at the
// third it begins again, and so on.
std::vector<Side> FindSides(const std::vector<Vec2>& outline, bool isOutside, const HiddenParts::Area& rock, float left,
                            float right) {
    std::vector<Side> sides;
    // Rock around a room also has a lower and an upper end, where the margin ends.
    if (isOutside) sides = {{rock.min.y, rock.min.y}, {rock.max.y, rock.max.y}};
    AddSides(outline, left, right, sides);
    std::ranges::sort(sides, {}, [](const Side& side) { return side.leftY + side.rightY; });
    return sides;
}

// Fills the outline with rock, or what lies outside of it up to a margin. The rock is put together from upright slices.
// The outline must not cross itself.
void FillWithRock(const std::vector<Vec2>& outline, bool isOutside, float margin, const Sprite& tile, Mesh& mesh) {
    constexpr float kNoSlice = 1e-3f; // units: where two cuts fall together
    HiddenParts::Area rock = AreaAround(outline);
    if (isOutside) rock = {rock.min - Vec2(margin, margin), rock.max + Vec2(margin, margin)};

    const std::vector<float> cuts = FindCuts(outline, rock, tile.picture.width);
    for (size_t i = 1; i < cuts.size(); ++i) {
        const float left = cuts[i - 1], right = cuts[i];
        if (right - left < kNoSlice) continue;
        const std::vector<Side> sides = FindSides(outline, isOutside, rock, left, right);
        for (size_t begin = 0; begin + 1 < sides.size(); begin += 2)
            AddSlice(left, right, sides[begin], sides[begin + 1], tile, mesh);
    }
}

// A stretch of the outline with one kind of edge. The air is on its left.
struct Stretch {
    Edge edge = Edge::Floor;
    std::vector<Vec2> points;
};

bool IsClockwise(const std::vector<Vec2>& outline) {
    float area = 0; // twice what the outline encloses; below 0 if it is clockwise
    for (size_t i = 0; i < outline.size(); ++i) area += outline[i].Cross(outline[(i + 1) % outline.size()]);
    return area < 0;
}

void PutAirOnLeft(std::vector<Vec2>& outline, bool isRockOutside) {
    const bool isInsideOnLeft = !IsClockwise(outline);
    const bool isAirOnLeft = isRockOutside ? isInsideOnLeft : !isInsideOnLeft;
    if (!isAirOnLeft) std::reverse(outline.begin(), outline.end());
}

Edge KindOf(Vec2 along) {
    const float up = along.x; // of the normal, which points to the left of the way
    return up > kSteep ? Edge::Floor : up < -kSteep ? Edge::Ceiling : Edge::Wall;
}

// Returns a corner of a closed outline between two kinds of edges, or the last one when all edges are of one kind.
size_t FindChangeOfKind(const std::vector<Vec2>& outline) {
    const size_t last = outline.size() - 1;
    Edge kindBefore = KindOf((outline[0] - outline[last]).Unit());
    for (size_t i = 0; i < last; ++i) {
        const Edge kind = KindOf((outline[i + 1] - outline[i]).Unit());
        if (kind != kindBefore) return i;
        kindBefore = kind;
    }
    return last;
}

// Cuts an outline into stretches that are all floor, all wall or all ceiling.
std::vector<Stretch> FindStretches(const std::vector<Vec2>& outline, bool isClosed) {
    const size_t corners = outline.size(), edges = isClosed ? corners : corners - 1;
    const size_t first = isClosed ? FindChangeOfKind(outline) : 0; // or the first stretch would be cut in two
    std::vector<Stretch> stretches;
    for (size_t i = first; i < first + edges; ++i) {
        const Vec2 from = outline[i % corners], to = outline[(i + 1) % corners];
        const Edge kind = KindOf((to - from).Unit());
        const bool beginsStretch = stretches.empty() || stretches.back().edge != kind;
        if (beginsStretch) stretches.push_back({kind, {from}});
        stretches.back().points.push_back(to);
    }
    return stretches;
}

float LengthOf(const std::vector<Vec2>& points) {
    float length = 0;
    for (size_t i = 1; i < points.size(); ++i) length += (points[i] - points[i - 1]).Length();
    return length;
}

Vec2 LeftOf(Vec2 direction) {
    return {-direction.y, direction.x};
}

// A line comes to a corner in one direction and leaves it in another. Returns the way from the corner to where the left
// side of the line turns, if that side runs at this distance from it.
Vec2 ToLeftSide(Vec2 directionIn, Vec2 directionOut, float distance) {
    const Vec2 along = (directionIn + directionOut).Unit();
    const float straightness = std::max(along.Dot(directionOut), 0.5f); // so that no sharp corner becomes a long thorn
    return LeftOf(along) * (distance / straightness);
}

// Returns the way from a point of an open line to the air on its left, where a strip of thickness 1 ends.
Vec2 TowardAir(const std::vector<Vec2>& points, size_t i) {
    const bool isFirst = i == 0, isLast = i + 1 == points.size();
    const Vec2 directionIn = isFirst ? Vec2() : (points[i] - points[i - 1]).Unit();
    const Vec2 directionOut = isLast ? Vec2() : (points[i + 1] - points[i]).Unit();
    if (isFirst || isLast) return LeftOf((directionIn + directionOut).Unit()); // one of the two is zero
    return ToLeftSide(directionIn, directionOut, 1);
}

// Bends a strip's picture along a stretch of the outline and repeats it. It does so in short straight pieces.
class StripPainter {
public:
    StripPainter(const Stretch& stretch, const Sprite& strip, bool isBare, Mesh& mesh)
        : points_(stretch.points), strip_(strip), mesh_(mesh), runsOut_(!isBare), whole_(LengthOf(points_)) {
        const float width = std::max(strip.picture.width, 0.1f);
        // On a bare line it fits whole times, so that both ends can be closed.
        repeat_ = isBare ? whole_ / std::max(std::round(whole_ / width), 1.f) : width;
    }

    void Paint() {
        for (size_t i = 0; i + 1 < points_.size(); ++i) PaintLine(i);
    }

private:
    static constexpr float kNothing = 1e-3f; // units: a shorter piece is only an error of rounding

    // Paints from one point to the next.
    void PaintLine(size_t i) {
        const Vec2 from = points_[i], to = points_[i + 1];
        const Vec2 fromSide = TowardAir(points_, i), toSide = TowardAir(points_, i + 1);
        const float length = (to - from).Length();
        float done = 0;
        while (length - done > kNothing) {
            const float begun = std::fmod(passed_ + kNothing, repeat_) - kNothing; // of this repetition
            const float piece = PieceLength(std::min(length - done, repeat_ - begun));
            const auto cut = [&](float ahead) {
                const float part = (done + ahead) / length;
                const Vec2 side = Lerp(fromSide, toSide, part) * Thickness(ahead);
                return CutAcross(Lerp(from, to, part), side, (begun + ahead) / repeat_);
            };
            const CrossCut start = cut(0), end = cut(piece);
            mesh_.Add(std::array{start.low, start.high, end.high, end.low});
            done += piece;
            passed_ += piece;
        }
    }

    // Near the ends of the stretch the pieces are short, because the strip gets thinner there in a curve.
    float PieceLength(float longest) const {
        const bool isNearEnd = std::min(passed_, whole_ - passed_ - longest) < kRunOut;
        return runsOut_ && isNearEnd ? std::min(longest, kRunOut / 3) : longest;
    }

    // Returns how thick the strip is a little ahead, as a part of its full thickness. Between two other edges it runs
    // out like a brush stroke.
    float Thickness(float ahead) const {
        if (!runsOut_) return 1;
        const float toNearerEnd = std::min(passed_ + ahead, whole_ - passed_ - ahead);
        return std::sqrt(std::clamp(toNearerEnd / kRunOut, 0.f, 1.f));
    }

    struct CrossCut {
        Corner low, high;
    };
    // `share`: how far through the picture it is there, 0 to 1.
    CrossCut CutAcross(Vec2 at, Vec2 side, float share) const {
        const Rect &area = strip_.area, &uv = strip_.uv;
        const float u = uv.x + uv.width * std::clamp(share, 0.f, 1.f);
        return {{at + side * area.y, {u, uv.y + uv.height}}, {at + side * (area.y + area.height), {u, uv.y}}};
    }

    const std::vector<Vec2>& points_;
    const Sprite& strip_;
    Mesh& mesh_;
    const bool runsOut_;
    const float whole_; // length of the stretch
    float repeat_;      // length after which the picture begins again
    float passed_ = 0;  // of the stretch
};

// Returns the way from a corner of a closed outline to the left edge of the ink.
Vec2 ToEdgeOfInk(const std::vector<Vec2>& outline, size_t corner, float width) {
    const size_t count = outline.size(), previous = (corner + count - 1) % count, next = (corner + 1) % count;
    return ToLeftSide((outline[corner] - outline[previous]).Unit(), (outline[next] - outline[corner]).Unit(),
                      width / 2);
}

// Draws a plain line all around, which closes the corners where strips run out.
void Ink(const std::vector<Vec2>& outline, float width, Mesh& mesh) {
    for (size_t i = 0; i < outline.size(); ++i) {
        const size_t next = (i + 1) % outline.size();
        const Vec2 from = outline[i], to = outline[next];
        const Vec2 fromSide = ToEdgeOfInk(outline, i, width), toSide = ToEdgeOfInk(outline, next, width);
        const Corner corners[] = {{from - fromSide, {}}, {from + fromSide, {}}, {to + toSide, {}}, {to - toSide, {}}};
        mesh.Add(corners);
    }
}

// Returns the first point of a line that has this x, or none when the line lies beside it.
std::optional<Vec2> FindPointAt(float x, const std::vector<Vec2>& line) {
    for (size_t i = 1; i < line.size(); ++i) {
        const Vec2 from = line[i - 1], way = line[i] - from;
        const float part = (x - from.x) / way.x;
        const bool isBetweenThem = part >= 0 && part <= 1;
        if (isBetweenThem) return from + way * part;
    }
    return {};
}

// A plant must not stick out over an end of the ground on which it grows. Returns the place nearest to the wished one
// where it doesn't, or none when the ground is too short for it.
std::optional<Vec2> FindPlaceToGrow(const Sprite& plant, Vec2 scale, const std::vector<Vec2>& ground, Vec2 wished) {
    const auto [groundLeft, groundRight] = std::minmax({ground.front().x, ground.back().x});
    // How far the plant reaches from its place. One that is mirrored has a scale below 0.
    const auto [toLeft, toRight] = std::minmax({plant.area.x * scale.x, plant.area.Max().x * scale.x});
    const bool isTooShort = groundRight - groundLeft < toRight - toLeft;
    if (isTooShort) return {};
    const float x = std::clamp(wished.x, groundLeft - toLeft, groundRight - toRight);
    // A plant that is drawn wholly beside its own place may have that beyond the ground's end.
    return FindPointAt(x, ground).value_or(wished);
}
}

struct TerrainRenderer::Picture {
    struct Layer {
        const Sprite* sprite = nullptr; // none: plain ink
        Mesh mesh;
    };
    struct Growth {
        const Sprite* sprite;
        Placement placement;
    };
    std::vector<Growth> growths;
    std::vector<Layer> layers; // in the order of drawing
    SolidGround ground;        // nothing without a fill
    const TerrainLook* look = nullptr;
    int builds = 0;
    Vec3 position;

    Mesh& AddLayer(const Sprite* sprite) { return layers.emplace_back(Layer{sprite, {}}).mesh; }
    // Adds a line without any rock. Its two ends have pictures of their own.
    void AddBareLine(const std::vector<Vec2>& line) {
        const std::vector<Stretch> stretches = FindStretches(line, /*isClosed=*/false);
        AddStrips(stretches, /*isBare=*/true);
        Put(look->leftEnd.Get(), line.front());
        Put(look->rightEnd.Get(), line.back());
        AddGrowths(stretches);
    }
    // Adds rock and all that lies on its edges, from the back to the front.
    void AddGround(std::vector<Vec2> outline, bool isRockOutside, float around) {
        AddRock(outline, isRockOutside, around);
        PutAirOnLeft(outline, isRockOutside); // where strips and plants need it
        if (look->inkWidth > 0) Ink(outline, look->inkWidth, AddLayer(nullptr));
        const std::vector<Stretch> stretches = FindStretches(outline, /*isClosed=*/true);
        AddStrips(stretches, /*isBare=*/false);
        AddGrowths(stretches);
    }
    void AddRock(const std::vector<Vec2>& outline, bool isOutside, float around) {
        if (!look->fill) return;
        FillWithRock(outline, isOutside, around, *look->fill, AddLayer(look->fill.Get()));
        ground = SolidGround(outline, isOutside, around);
    }
    void AddStrips(const std::vector<Stretch>& stretches, bool isBare) {
        AddStrips(stretches, Edge::Wall, look->wall.Get(), isBare);
        AddStrips(stretches, Edge::Ceiling, look->ceiling.Get(), isBare);
        AddStrips(stretches, Edge::Floor, look->floor.Get(), isBare);
    }
    void AddStrips(const std::vector<Stretch>& stretches, Edge edge, const Sprite* strip, bool isBare) {
        if (!strip) return;
        Mesh& mesh = AddLayer(strip);
        for (const Stretch& stretch : stretches)
            if (stretch.edge == edge) StripPainter(stretch, *strip, isBare, mesh).Paint();
    }
    void AddGrowths(const std::vector<Stretch>& stretches) {
        for (size_t kind = 0; kind < look->growths.size(); ++kind)
            for (const Stretch& stretch : stretches)
                if (stretch.edge == look->growths[kind].edge) Scatter(look->growths[kind], kind, stretch.points);
    }
    void Put(const Sprite* sprite, Vec2 at, Vec2 size = {1, 1}) {
        if (!sprite) return;
        Placement placement;
        placement.position = Vec3(at, position.z);
        placement.xAxis = {size.x, 0};
        placement.yAxis = {0, size.y};
        growths.push_back({sprite, placement});
    }
    // The same plants always grow at the same places: chance comes from the place itself, and from the kind of plant.
    void Scatter(const TerrainGrowth& growth, size_t kind, const std::vector<Vec2>& points) {
        constexpr float kGrowing = 0.25f; // of the places that are tried, which makes one in `every` units
        for (size_t i = 1; i < points.size(); ++i) {
            const Vec2 from = points[i - 1], way = points[i] - from;
            const float length = way.Length();
            for (float along = 0; along < length; along += growth.every * kGrowing) {
                const Vec2 at = from + way * (along / length);
                const float chance = Fraction(std::sin(at.x * 12.9f + at.y * 78.2f + float(kind) * 37.7f) * 43758);
                const bool grows = chance <= kGrowing && growth.sprite;
                if (!grows) continue;
                const bool isMirrored = chance <= kGrowing / 2;
                const float size = 0.8f + 1.6f * chance;
                const Vec2 scale{isMirrored ? -size : size, size};
                if (const std::optional<Vec2> place = FindPlaceToGrow(*growth.sprite, scale, points, at))
                    Put(growth.sprite.Get(), *place, scale);
            }
        }
    }
};

// Gives a material the look that content has for its name. Returns false when there is none.
static bool ReadFromContent(TerrainMaterial& material) {
    // Fields are read as content only with links to objects. A material has none of these.
    struct NoLinks final : ContentLinks {
        Thing* Find(const Json&, std::string_view) const override { return nullptr; }
    };
    static const NoLinks links;
    const std::optional<Json> content = Bundles::ReadJson("list", "terrain_materials");
    if (!content) return false;
    for (const Json& entry : content->at("terrainMaterials")) {
        if (entry.at("name") != material.name) continue;
        FieldsOf<TerrainMaterial>().Read(&material, entry, &links);
        return true;
    }
    return false;
}

// One that doesn't exist is added without a look, so that this is logged only once.
const TerrainMaterial* TerrainMaterial::Find(std::string_view name) {
    // They stay for good, because whoever holds an Asset of one keeps its address.
    static std::vector<std::unique_ptr<TerrainMaterial>> known;
    for (const auto& material : known)
        if (material->name == name) return material.get();

    TerrainMaterial& material = *known.emplace_back(std::make_unique<TerrainMaterial>());
    material.name = name;
    const bool isInContent = ReadFromContent(material);
    if (!isInContent) LogError("There is no terrain material '", name, "'; what has it is only an outline.");
    return &material;
}

TerrainRenderer::TerrainRenderer() = default;
TerrainRenderer::~TerrainRenderer() = default;

// Returns the corners of a path as they lie in the world.
static std::vector<Vec2> OutlineInWorld(const TerrainPath& path) {
    const Placement& world = path.Object().World();
    std::vector<Vec2> outline = path.vertices;
    for (Vec2& corner : outline) corner = world.ToWorld(path.offset + corner);
    return outline;
}

// Puts the picture together anew, and notes what it shows, by which Prepare knows when it is out of date.
void TerrainRenderer::Build(const TerrainLook& look) {
    const Ref<TerrainPath> path = GetComponent<TerrainPath>();
    picture_ = std::make_unique<Picture>();
    picture_->look = &look;
    picture_->builds = path->builds;
    picture_->position = Position();
    const std::vector<Vec2> outline = OutlineInWorld(*path);
    if (outline.size() < 2) return;
    const bool isRockOutside = path->fill == TerrainFill::InvertedClosed; // around a room
    if (path->fill == TerrainFill::None)
        picture_->AddBareLine(outline);
    else
        picture_->AddGround(outline, isRockOutside, margin);
}

// Puts the picture together if something that it shows has changed. Returns false when there is no path to show.
bool TerrainRenderer::Prepare() {
    const Ref<TerrainPath> path = GetComponent<TerrainPath>();
    if (!path) return false;
    const TerrainLook& look = Look();
    const bool isUpToDate =
        picture_ && picture_->look == &look && picture_->builds == path->builds && picture_->position == Position();
    if (!isUpToDate) Build(look);
    return true;
}

// Smaller sizes of a tile have edges that shine through a little.
static bool IsFullSize(const Painter& painter, const Sprite& tile, const Texture& texture, float depth) {
    return painter.IsFullSize(texture, tile.uv, {tile.area.width, tile.area.height}, depth);
}

// Rock hides what is drawn behind it, as long as nothing shines through its picture.
void TerrainRenderer::TellWhatItHides(Painter& painter) {
    const Sprite* rock = Look().fill.Get();
    const Texture* texture = rock ? rock->GetTexture() : nullptr;
    if (!texture) return; // there is no rock, or its texture is still being read
    const float depth = Position().z;
    const bool shinesThrough =
        !Painter::IsSolid(*rock, color, material.Get()) || !IsFullSize(painter, *rock, *texture, depth);
    if (shinesThrough) return;

    const bool hasPath = Prepare(); // brings `picture_` up to date, which knows where the ground is solid
    if (!hasPath) return;
    const SolidGround& ground = picture_->ground;
    painter.HideBehind(ground.Extent(), depth, [&](const Rect& area) { return ground.IsAllSolid(area); });
}

void TerrainRenderer::Draw(Painter& painter) {
    if (!Prepare()) return;
    const float depth = Position().z;
    for (const Picture::Growth& growth : picture_->growths)
        painter.Draw(*growth.sprite, growth.placement, color, material.Get());
    for (const Picture::Layer& layer : picture_->layers) {
        const bool isInk = !layer.sprite;
        if (isInk) {
            painter.Use(nullptr, material.Get());
            DrawMesh(painter, layer.mesh, depth, painter.Pack(color * Look().inkColor));
            continue;
        }
        const Sprite& sprite = *layer.sprite;
        Texture* texture = sprite.GetTexture();
        if (!texture || layer.mesh.corners.empty()) continue;
        painter.Use(texture, material.Get(), IsFullSize(painter, sprite, *texture, depth),
                    Painter::IsSolid(sprite, color, material.Get()));
        DrawMesh(painter, layer.mesh, depth, painter.Pack(color));
    }
}
