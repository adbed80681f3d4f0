#pragma once
#include "engine/math.h"

#include <vector>

// Plain geometry in world units, without objects: what colliders, sweeps and queries are worked out with.
struct Box {
    Vec2 min, max;

    static Box Around(Vec2 center, float reach) { return {center - Vec2{reach, reach}, center + Vec2{reach, reach}}; }
    void Add(Vec2 point);
    void Add(const Box& other);
    bool Meets(const Box& other) const {
        return min.x <= other.max.x && other.min.x <= max.x && min.y <= other.max.y && other.min.y <= max.y;
    }
};

struct Shape {
    enum Kind { Circle, Area, Outside, Line }; // filled polygon; everything outside a polygon; open line
    Kind kind = Circle;
    Vec2 center; // of a circle
    float radius = 0;
    std::vector<Vec2> points; // of the others; the last one joins the first, except on a line

    Box Bounds() const; // of the outline
    size_t EdgeCount() const { return kind == Circle ? 0 : kind == Line ? points.size() - 1 : points.size(); }
    Vec2 EdgeStart(size_t edge) const { return points[edge]; }
    Vec2 EdgeEnd(size_t edge) const { return points[edge + 1 == points.size() ? 0 : edge + 1]; }
    bool Contains(Vec2 point) const;
    Vec2 NearestPoint(Vec2 point) const;
};

bool Overlap(const Shape& a, const Shape& b);

// Where a moving circle first touches; radius 0 makes it a ray. `part` is of the way, from 0 to 1, and is lowered
// when the hit is nearer than it. What surrounds the start is not looked at here.
struct Sweep {
    Vec2 from, way;
    float radius = 0;
    float part = 1;
    Vec2 normal;

    bool HitCircle(Vec2 center, float otherRadius);
    bool HitEdge(Vec2 a, Vec2 b);
};
