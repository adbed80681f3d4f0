#include "engine/physics/shape.h"

#include <optional>

namespace {
constexpr size_t kFewEdges = 16; // as many are walked as fast as looked up

// Returns whether the edge from a to b touches the one from c to d: the ends of each lie on both sides of the other.
bool EdgesMeet(Vec2 a, Vec2 b, Vec2 c, Vec2 d) {
    const Vec2 first = b - a, second = d - c;
    const float sideOfC = first.Cross(c - a), sideOfD = first.Cross(d - a);
    const float sideOfA = second.Cross(a - c), sideOfB = second.Cross(b - c);
    const bool isEachBetween = sideOfC * sideOfD <= 0 && sideOfA * sideOfB <= 0;
    if (!isEachBetween) return false;
    const bool areOnOneLine = sideOfC == 0 && sideOfD == 0;
    return !areOnOneLine || Box::Of(a, b).Meets(Box::Of(c, d));
}

// Returns whether the edge passes the point's height on its right: a level line from there to the right crosses it.
bool IsEdgeOnRight(Vec2 point, Vec2 a, Vec2 b) {
    return (a.y > point.y) != (b.y > point.y) && point.x < (b.x - a.x) * (point.y - a.y) / (b.y - a.y) + a.x;
}
}

// The area counts as positive when the points run counter-clockwise.
float Shape::SignedArea() const {
    float area = 0;
    for (size_t i = 0; i < points.size(); ++i) area += (EdgeStart(i) - points[0]).Cross(EdgeEnd(i) - points[0]);
    return area / 2;
}

// Called whenever the points have been filled in: works out what the questions to the shape rely on.
void Shape::Finish() {
    bandStarts_.clear();
    const bool isEmpty = kind != Circle && points.empty();
    if (isEmpty) points.emplace_back(); // a shape is always somewhere
    bounds_ = FindBounds();
    const bool hasInside = kind == Area || kind == Outside;
    if (!hasInside) return;
    PutSolidSideLeft();
    if (points.size() > kFewEdges) SortEdgesIntoBands();
}

Box Shape::FindBounds() const {
    if (kind == Circle) return Box::Around(center, radius);
    Box bounds{points[0], points[0]};
    for (Vec2 p : points) {
        bounds.min = {std::min(bounds.min.x, p.x), std::min(bounds.min.y, p.y)};
        bounds.max = {std::max(bounds.max.x, p.x), std::max(bounds.max.y, p.y)};
    }
    return bounds;
}

// Orders the points so that the solid side is to the left of each edge.
void Shape::PutSolidSideLeft() {
    const bool isClockwise = SignedArea() < 0;
    const bool shallBeClockwise = kind == Outside;
    if (isClockwise != shallBeClockwise) std::reverse(points.begin(), points.end());
}

// Returns the band of a height that lies within the bounds.
size_t Shape::BandOf(float y) const {
    const size_t bands = points.size();
    return std::min(size_t((y - bounds_.min.y) * bandsPerUnit_), bands - 1);
}

// Calls `visit(band)` for each band that an edge passes through.
template <class Visit> void Shape::VisitBands(size_t edge, const Visit& visit) const {
    const float startY = EdgeStart(edge).y, endY = EdgeEnd(edge).y;
    const size_t lowest = BandOf(std::min(startY, endY)), highest = BandOf(std::max(startY, endY));
    for (size_t band = lowest; band <= highest; ++band) visit(band);
}

// Lists the edges by bands of height, so that a question about a point only looks at one. There are as many as edges.
void Shape::SortEdgesIntoBands() {
    const size_t bandCount = points.size(), edgeCount = points.size();
    bandsPerUnit_ = float(bandCount) / std::max(bounds_.max.y - bounds_.min.y, 1e-3f);

    // The entry behind that of a band counts the band's edges. Added up, it says where the next band begins.
    bandStarts_.assign(bandCount + 1, 0);
    for (size_t edge = 0; edge < edgeCount; ++edge) VisitBands(edge, [&](size_t band) { ++bandStarts_[band + 1]; });
    for (size_t band = 0; band < bandCount; ++band) bandStarts_[band + 1] += bandStarts_[band];

    thread_local std::vector<uint32_t> nextPlaces; // of each band's list, to be filled in; kept for its memory
    nextPlaces = bandStarts_;
    bandEdges_.resize(bandStarts_.back());
    for (size_t edge = 0; edge < edgeCount; ++edge)
        VisitBands(edge, [&](size_t band) {
            bandEdges_[nextPlaces[band]] = uint32_t(edge);
            ++nextPlaces[band];
        });
}

size_t Shape::EdgeCount() const {
    return kind == Circle ? 0 : kind == Line ? points.size() - 1 : points.size();
}

bool Shape::Contains(Vec2 point) const {
    if (kind == Circle) return (point - center).LengthSquared() <= radius * radius;
    if (kind == Line) return false;
    const bool isInside = bounds_.Has(point) && IsInsideOutline(point);
    return kind == Area ? isInside : !isInside;
}

// A level line from a point inside crosses an odd number of edges. Only those at the point's height can be crossed.
bool Shape::IsInsideOutline(Vec2 point) const {
    bool isInside = false;
    const auto passEdge = [&](size_t edge) {
        if (IsEdgeOnRight(point, EdgeStart(edge), EdgeEnd(edge))) isInside = !isInside;
    };
    const bool hasBands = !bandStarts_.empty();
    if (hasBands) {
        const size_t band = BandOf(point.y);
        for (size_t i = bandStarts_[band]; i < bandStarts_[band + 1]; ++i) passEdge(bandEdges_[i]);
    } else {
        for (size_t edge = 0; edge < points.size(); ++edge) passEdge(edge);
    }
    return isInside;
}

// Returns whether an edge from a to b touches the shape or lies inside it.
bool Shape::TouchesEdge(Vec2 a, Vec2 b) const {
    if (kind == Circle) return (NearestOnEdge(center, a, b) - center).LengthSquared() <= radius * radius;
    for (size_t i = 0; i < EdgeCount(); ++i)
        if (EdgesMeet(EdgeStart(i), EdgeEnd(i), a, b)) return true;
    return Contains(a);
}

Vec2 NearestOnEdge(Vec2 point, Vec2 a, Vec2 b) {
    const Vec2 edge = b - a;
    const float lengthSquared = edge.LengthSquared();
    const bool hasLength = lengthSquared > 0;
    if (!hasLength) return a;
    const float part = std::clamp((point - a).Dot(edge) / lengthSquared, 0.f, 1.f); // of the edge
    return a + edge * part;
}

Vec2 Shape::NearestPoint(Vec2 point) const {
    if (Contains(point)) return point;
    if (kind == Circle) return center + (point - center).Unit() * radius;
    Vec2 nearest = points[0];
    for (size_t i = 0; i < EdgeCount(); ++i) {
        Vec2 on = NearestOnEdge(point, EdgeStart(i), EdgeEnd(i));
        if ((on - point).LengthSquared() < (nearest - point).LengthSquared()) nearest = on;
    }
    return nearest;
}

// Returns whether two shapes touch, or one lies inside the other.
bool Overlap(const Shape& a, const Shape& b) {
    const bool areCircles = a.kind == Shape::Circle && b.kind == Shape::Circle;
    if (areCircles) {
        const float reach = a.radius + b.radius;
        return (a.center - b.center).LengthSquared() <= reach * reach;
    }
    if (b.kind == Shape::Circle) return Overlap(b, a); // the second one needs edges
    for (size_t i = 0; i < b.EdgeCount(); ++i)
        if (a.TouchesEdge(b.EdgeStart(i), b.EdgeEnd(i))) return true;
    return b.Contains(a.AnyPoint()); // a may lie inside b; the other way round b's edges were found inside a
}

// Ends the sweep where the two circles touch: where their centres are as far apart as both radii together. That is a
// quadratic equation for the part of the way, and its first solution counts.
bool Sweep::StopAtCircle(Vec2 center, float otherRadius) {
    const Vec2 off = from - center;
    const float reach = radius + otherRadius;
    const float a = way.LengthSquared(), b = off.Dot(way), c = off.LengthSquared() - reach * reach;
    const bool touchesAtStart = c <= 0, movesAway = b >= 0;
    if (touchesAtStart || movesAway) return false;
    const float discriminant = b * b - a * c;
    if (discriminant < 0) return false; // it passes by
    const float at = (-b - std::sqrt(discriminant)) / a;
    if (at > part) return false;
    part = at;
    normal = (off + way * at).Unit();
    return true;
}

namespace {
struct EdgeSide {
    Vec2 start, edge, outward; // `outward` has length 1
    float length;
};

// Returns the part of its way after which a circle lies flat on this side of an edge, or none if it never does.
std::optional<float> PartUntilFlat(const Sweep& circle, const EdgeSide& side) {
    const float approach = -circle.way.Dot(side.outward); // how far the way leads toward the edge's line
    if (approach <= 0) return {};
    const float height = (circle.from - side.start).Dot(side.outward);
    const float part = (height - circle.radius) / approach;
    const float along = (circle.from + circle.way * part - side.start).Dot(side.edge) / side.length;
    const bool isBetweenEnds = along >= 0 && along <= side.length;
    return isBetweenEnds ? std::optional(part) : std::nullopt;
}
}

// Ends the sweep at the edge's right side, or at one of its ends when the circle passes beside it.
bool Sweep::StopAtEdge(Vec2 a, Vec2 b) {
    const Vec2 edge = b - a;
    const float length = edge.Length();
    if (length == 0) return false;
    const Vec2 outward = Vec2{edge.y, -edge.x} / length;
    if (const std::optional<float> at = PartUntilFlat(*this, {a, edge, outward, length})) {
        const bool isOnWay = *at >= 0 && *at <= part;
        if (!isOnWay) return false;
        part = *at;
        normal = outward;
        return true;
    }
    const bool isRay = radius == 0;
    if (isRay) return false; // it passes the ends
    const bool stopsAtStart = StopAtCircle(a, 0);
    const bool stopsAtEnd = StopAtCircle(b, 0); // only if that comes first
    return stopsAtStart || stopsAtEnd;
}
