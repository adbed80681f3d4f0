#include "engine/physics/shape.h"

namespace {
constexpr size_t kFewEdges = 16; // as many are walked as fast as looked up

bool Cross(Vec2 a, Vec2 b, Vec2 c, Vec2 d) {
    Vec2 first = b - a, second = d - c;
    float sideC = first.Cross(c - a), sideD = first.Cross(d - a);
    float sideA = second.Cross(a - c), sideB = second.Cross(b - c);
    return sideC * sideD <= 0 && sideA * sideB <= 0 && (sideC != 0 || sideD != 0 || Box::Of(a, b).Meets(Box::Of(c, d)));
}

// Returns whether a level line from the point to the right crosses the edge.
bool IsLeftOf(Vec2 point, Vec2 a, Vec2 b) {
    return (a.y > point.y) != (b.y > point.y) && point.x < (b.x - a.x) * (point.y - a.y) / (b.y - a.y) + a.x;
}
}

float Shape::SignedArea() const {
    float area = 0;
    for (size_t i = 0; i < points.size(); ++i) area += (EdgeStart(i) - points[0]).Cross(EdgeEnd(i) - points[0]);
    return area / 2;
}

void Shape::Finish() {
    bandStarts_.clear();
    if (kind == Circle) {
        bounds_ = Box::Around(center, radius);
        return;
    }
    if (points.empty()) points.emplace_back();
    bounds_ = {points[0], points[0]};
    for (Vec2 p : points) {
        bounds_.min = {std::min(bounds_.min.x, p.x), std::min(bounds_.min.y, p.y)};
        bounds_.max = {std::max(bounds_.max.x, p.x), std::max(bounds_.max.y, p.y)};
    }
    if (kind == Line) return;
    if ((SignedArea() < 0) == (kind == Area)) std::reverse(points.begin(), points.end());
    if (points.size() <= kFewEdges) return;

    size_t bands = points.size();
    float perUnit = float(bands) / std::max(bounds_.max.y - bounds_.min.y, 1e-3f);
    auto bandOf = [&](float y) { return std::min(size_t((y - bounds_.min.y) * perUnit), bands - 1); };
    auto forEach = [&](auto visit) {
        for (size_t i = 0; i < points.size(); ++i) {
            Vec2 a = EdgeStart(i), b = EdgeEnd(i);
            for (size_t band = bandOf(std::min(a.y, b.y)); band <= bandOf(std::max(a.y, b.y)); ++band)
                visit(band, uint32_t(i));
        }
    };
    bandStarts_.assign(bands + 1, 0);
    forEach([&](size_t band, uint32_t) { ++bandStarts_[band + 1]; });
    for (size_t i = 0; i < bands; ++i) bandStarts_[i + 1] += bandStarts_[i];
    bandEdges_.resize(bandStarts_[bands]);
    forEach([&](size_t band, uint32_t edge) { bandEdges_[bandStarts_[band]++] = edge; });
    for (size_t i = bands; i > 0; --i) bandStarts_[i] = bandStarts_[i - 1];
    bandStarts_[0] = 0;
}

size_t Shape::EdgeCount() const {
    return kind == Circle ? 0 : kind == Line ? points.size() - 1 : points.size();
}

bool Shape::Contains(Vec2 point) const {
    if (kind == Circle) return (point - center).LengthSquared() <= radius * radius;
    if (kind == Line) return false;
    bool inside = false;
    if (bounds_.Has(point)) {
        if (bandStarts_.empty()) {
            for (size_t i = 0; i < points.size(); ++i) inside ^= IsLeftOf(point, EdgeStart(i), EdgeEnd(i));
        } else {
            size_t bands = bandStarts_.size() - 1;
            float perUnit = float(bands) / std::max(bounds_.max.y - bounds_.min.y, 1e-3f);
            size_t band = std::min(size_t((point.y - bounds_.min.y) * perUnit), bands - 1);
            for (uint32_t i = bandStarts_[band]; i < bandStarts_[band + 1]; ++i)
                inside ^= IsLeftOf(point, EdgeStart(bandEdges_[i]), EdgeEnd(bandEdges_[i]));
        }
    }
    return inside == (kind == Area);
}

bool Shape::TouchesEdge(Vec2 a, Vec2 b) const {
    if (kind == Circle) return (NearestOnEdge(center, a, b) - center).LengthSquared() <= radius * radius;
    for (size_t i = 0; i < EdgeCount(); ++i)
        if (Cross(EdgeStart(i), EdgeEnd(i), a, b)) return true;
    return Contains(a);
}

Vec2 NearestOnEdge(Vec2 point, Vec2 a, Vec2 b) {
    Vec2 edge = b - a;
    float length = edge.LengthSquared();
    return length > 0 ? a + edge * std::clamp((point - a).Dot(edge) / length, 0.f, 1.f) : a;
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

bool Overlap(const Shape& a, const Shape& b) {
    if (b.kind == Shape::Circle) {
        if (a.kind != Shape::Circle) return Overlap(b, a);
        float reach = a.radius + b.radius;
        return (a.center - b.center).LengthSquared() <= reach * reach;
    }
    for (size_t i = 0; i < b.EdgeCount(); ++i)
        if (a.TouchesEdge(b.EdgeStart(i), b.EdgeEnd(i))) return true;
    return b.Contains(a.AnyPoint());
}

bool Sweep::HitCircle(Vec2 center, float otherRadius) {
    Vec2 off = from - center;
    float reach = radius + otherRadius;
    float a = way.LengthSquared(), b = off.Dot(way), c = off.LengthSquared() - reach * reach;
    if (c <= 0 || b >= 0) return false;
    float root = b * b - a * c;
    if (root < 0) return false;
    float at = (-b - std::sqrt(root)) / a;
    if (at > part) return false;
    part = at;
    normal = (off + way * at).Unit();
    return true;
}

bool Sweep::HitEdge(Vec2 a, Vec2 b) {
    Vec2 edge = b - a;
    float length = edge.Length();
    if (length == 0) return false;
    Vec2 out = Vec2{edge.y, -edge.x} / length;
    float approach = -way.Dot(out);
    if (approach > 0) {
        float height = (from - a).Dot(out);
        float at = (height - radius) / approach;
        float along = (from + way * at - a).Dot(edge) / length;
        if (along >= 0 && along <= length) {
            if (at < 0 || at > part) return false;
            part = at;
            normal = out;
            return true;
        }
    }
    if (radius == 0) return false;
    bool hitStart = HitCircle(a, 0);
    return HitCircle(b, 0) || hitStart;
}
