#pragma once
#include "engine/math.h"

#include <cstdint>
#include <vector>

// Plain geometry in world units, without objects: what colliders, sweeps and queries are worked out with.
struct Box {
    Vec2 min, max;

    static Box Around(Vec2 center, float reach) { return {center - Vec2{reach, reach}, center + Vec2{reach, reach}}; }
    static Box Of(Vec2 a, Vec2 b) {
        return {{std::min(a.x, b.x), std::min(a.y, b.y)}, {std::max(a.x, b.x), std::max(a.y, b.y)}};
    }
    Box Grown(float by) const { return {min - Vec2{by, by}, max + Vec2{by, by}}; }
    bool Meets(const Box& other) const {
        return min.x <= other.max.x && other.min.x <= max.x && min.y <= other.max.y && other.min.y <= max.y;
    }
    bool Has(Vec2 p) const { return p.x >= min.x && p.x <= max.x && p.y >= min.y && p.y <= max.y; }
};

struct Shape {
    enum Kind { Circle, Area, Outside, Line }; // Area: all inside a polygon; Outside: all around one
    Kind kind = Circle;
    Vec2 center; // of a circle
    float radius = 0;
    std::vector<Vec2> points; // for all other kinds; the last point joins the first, except on a line

    // Call after filling in the points: the questions below rely on it. It orders them so that the solid side is to the
    // left of each edge.
    void Finish();

    const Box& Bounds() const { return bounds_; } // of the outline
    size_t EdgeCount() const;
    Vec2 EdgeStart(size_t edge) const { return points[edge]; }
    Vec2 EdgeEnd(size_t edge) const { return points[edge + 1 == points.size() ? 0 : edge + 1]; }
    Vec2 AnyPoint() const { return kind == Circle ? center : points[0]; }
    bool Contains(Vec2 point) const;
    bool TouchesEdge(Vec2 a, Vec2 b) const;
    Vec2 NearestPoint(Vec2 point) const; // the point itself when it is inside
    float SignedArea() const;            // positive when listed counter-clockwise

private:
    Box FindBounds() const;
    void PutSolidSideLeft();
    size_t BandOf(float y) const;
    template <class Visit> void VisitBands(size_t edge, const Visit& visit) const;
    void SortEdgesIntoBands();
    bool IsInsideOutline(Vec2 point) const;

    Box bounds_;
    // Long outlines are cut into level bands and remember which edges are in each, or every "is this inside?" would
    // walk all edges. `bandEdges_` lists them band by band, and `bandStarts_` says where each band begins and the last
    // ends.
    std::vector<uint32_t> bandStarts_, bandEdges_;
    float bandsPerUnit_ = 0;
};

bool Overlap(const Shape& a, const Shape& b);
Vec2 NearestOnEdge(Vec2 point, Vec2 a, Vec2 b);

// Where a moving circle first touches something; with radius 0 it is a ray.
struct Sweep {
    Vec2 from, way;
    float radius = 0;
    float part = 1; // of the way, from 0 to 1; a hit that is nearer lowers it
    Vec2 normal;    // at that hit, against the movement

    // Both end the sweep where it touches something, and return false when it doesn't get there. They ignore what the
    // circle already touches at its start. An edge stops it only from its right side.
    bool StopAtCircle(Vec2 center, float otherRadius);
    bool StopAtEdge(Vec2 a, Vec2 b);
};
