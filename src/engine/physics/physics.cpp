#include "engine/physics/physics.h"

#include "engine/physics/world.h"

namespace {
constexpr float kWholeWay = 1;

// Finds what a ray meets, in any order. `found(collider, part, normal)` gets the part of the way up to the hit, and
// says how much of the way is still of interest. A long outline may be found several times, once for each edge.
class RayWalk {
public:
    RayWalk(Vec2 from, Vec2 way, LayerMask layers) : ray_{from, way}, layers_(layers) {}

    template <class Found> void Run(const Found& found) {
        const PhysicsWorld& world = *PhysicsWorld::current;
        const Vec2 back = -ray_.way.Unit();
        // A ray that starts deep inside a long outline may meet none of its edges.
        for (Collider* outline : world.longOnes) {
            const auto& its = PhysicsWorld::StateOf(*outline);
            const bool startsInside = layers_.Has(its.layer) && its.shape.Contains(ray_.from);
            if (startsInside) ray_.part = found(*outline, 0.f, back);
        }
        const Vec2 to = ray_.from + ray_.way;
        const bool hasLength = (to - ray_.from).LengthSquared() > 0;
        if (!hasLength) return; // so short that rounding swallows it: Box2D would give up
        world.EachTree(layers_, [&](const b2DynamicTree& tree) {
            if (ray_.part <= 0) return;
            Callback<Found> callback{*this, tree, found};
            tree.RayCast(&callback, {{ray_.from.x, ray_.from.y}, {to.x, to.y}, ray_.part});
        });
    }

private:
    // What Box2D calls for each box that the ray passes through. The result shortens the ray.
    template <class Found> struct Callback {
        RayWalk& walk;
        const b2DynamicTree& tree;
        const Found& found;

        float RayCastCallback(const b2RayCastInput&, int id) {
            const Proxy& proxy = *static_cast<const Proxy*>(tree.GetUserData(id));
            Sweep ray = walk.ray_;
            if (StopAt(ray, proxy)) walk.ray_.part = found(*proxy.collider, ray.part, ray.normal);
            return walk.ray_.part;
        }
    };

    // Ends the ray where it meets the collider, or the edge of it for which the proxy stands.
    static bool StopAt(Sweep& ray, const Proxy& proxy) {
        const Shape& shape = PhysicsWorld::StateOf(*proxy.collider).shape;
        if (proxy.edge != Proxy::kWhole) return StopAtEdge(ray, shape, proxy.edge);
        if (shape.Contains(ray.from)) {
            ray.part = 0;
            ray.normal = -ray.way.Unit();
            return true;
        }
        if (shape.kind == Shape::Circle) return ray.StopAtCircle(shape.center, shape.radius);
        bool stops = false;
        for (size_t edge = 0; edge < shape.EdgeCount(); ++edge)
            if (StopAtEdge(ray, shape, edge)) stops = true; // and goes on: another edge may be nearer
        return stops;
    }

    // A line has no inside, so it stops the ray from both sides.
    static bool StopAtEdge(Sweep& ray, const Shape& shape, size_t edge) {
        const Vec2 start = shape.EdgeStart(edge), end = shape.EdgeEnd(edge);
        return ray.StopAtEdge(start, end) || (shape.kind == Shape::Line && ray.StopAtEdge(end, start));
    }

    Sweep ray_;
    LayerMask layers_;
};

// Returns an empty way when there is nothing to look along.
Vec2 WayOf(Vec2 direction, float length) {
    return std::isfinite(length) && length > 0 ? direction.Unit() * length : Vec2();
}

// Adds a hit of a ray. A long outline is hit once by each of its edges on the way, and only the nearest hit counts.
void AddHit(const RayHit& hit, std::vector<RayHit>& hits) {
    const auto known = std::ranges::find(hits, hit.collider, &RayHit::collider);
    if (known == hits.end())
        hits.push_back(hit);
    else if (hit.distance < known->distance)
        *known = hit;
}

// Returns all colliders on the way, each at its nearest point, in the order in which a ray meets them. The list lasts
// until the next such call, so that it needs no new memory.
const std::vector<RayHit>& FindAllOnWay(Vec2 from, Vec2 way, LayerMask layers) {
    static std::vector<RayHit> hits;
    hits.clear();
    if (!PhysicsWorld::current || way == Vec2()) return hits;
    PhysicsWorld::current->BringUpToDate();
    const float length = way.Length();
    RayWalk(from, way, layers).Run([&](Collider& collider, float part, Vec2 normal) {
        AddHit({collider, from + way * part, normal, part * length}, hits);
        return kWholeWay; // the ray goes on behind it
    });
    std::ranges::sort(hits, {}, &RayHit::distance);
    return hits;
}

// Calls `found(collider)` once for each collider on these layers that the area touches. `found` must not search itself.
template <class Found> void FindIn(const Shape& area, LayerMask layers, const Found& found) {
    if (!PhysicsWorld::current) return;
    PhysicsWorld& world = *PhysicsWorld::current;
    world.BringUpToDate();
    world.BeginSearch();
    const auto isWanted = [&](const Collider& collider) {
        return !world.WasFound(collider) && layers.Has(PhysicsWorld::StateOf(collider).layer);
    };
    const auto take = [&](Collider& collider) {
        world.MarkFound(collider);
        found(collider);
    };
    // Long outlines are found by their edges below, but what lies deep inside of one is near none of these.
    for (Collider* outline : world.longOnes) {
        const Shape& shape = PhysicsWorld::StateOf(*outline).shape;
        if (isWanted(*outline) && shape.Contains(area.AnyPoint())) take(*outline);
    }
    world.Near(area.Bounds(), layers, [&](const Proxy& proxy) {
        if (isWanted(*proxy.collider) && PhysicsWorld::Touches(area, proxy)) take(*proxy.collider);
    });
}

// This and BoxAt return a shape that lasts until the next call, so that queries need no new memory.
const Shape& CircleAt(Vec2 center, float radius) {
    static Shape shape;
    shape.kind = Shape::Circle;
    shape.center = center;
    shape.radius = radius;
    shape.Finish();
    return shape;
}

const Shape& BoxAt(Vec2 center, Vec2 size, float degrees) {
    static Shape shape;
    shape.kind = Shape::Area;
    Vec2 half = size / 2;
    shape.points.clear();
    for (Vec2 corner : {-half, Vec2{half.x, -half.y}, half, Vec2{-half.x, half.y}})
        shape.points.push_back(center + Rotation(degrees) * corner);
    shape.Finish();
    return shape;
}

std::vector<Ref<Collider>> ListIn(const Shape& area, LayerMask layers) {
    std::vector<Ref<Collider>> all;
    FindIn(area, layers, [&](Collider& collider) { all.emplace_back(collider); });
    return all;
}

// Fills in the colliders in the area, as many as there is room for, and returns how many these are.
int FillFrom(const Shape& area, LayerMask layers, std::span<Ref<Collider>> found) {
    size_t count = 0;
    FindIn(area, layers, [&](Collider& collider) {
        if (count == found.size()) return;
        found[count] = collider;
        ++count;
    });
    return int(count);
}
}

RayHit Physics::Ray(Vec2 from, Vec2 direction, float length, LayerMask layers) {
    const Vec2 way = WayOf(direction, length);
    RayHit nearest;
    if (!PhysicsWorld::current || way == Vec2()) return nearest;
    PhysicsWorld::current->BringUpToDate();
    float nearestPart = kWholeWay;
    RayWalk(from, way, layers).Run([&](Collider& collider, float part, Vec2 normal) {
        nearest.collider = collider;
        nearest.normal = normal;
        nearestPart = part;
        return part; // the ray ends here now, so whatever it still meets is nearer
    });
    if (!nearest.collider) return nearest;
    nearest.point = from + way * nearestPart;
    nearest.distance = way.Length() * nearestPart;
    return nearest;
}

std::vector<RayHit> Physics::RayAll(Vec2 from, Vec2 direction, float length, LayerMask layers) {
    return FindAllOnWay(from, WayOf(direction, length), layers);
}

int Physics::RayAll(Vec2 from, Vec2 direction, float length, LayerMask layers, std::span<RayHit> hits) {
    const std::vector<RayHit>& all = FindAllOnWay(from, WayOf(direction, length), layers);
    const size_t count = std::min(hits.size(), all.size());
    std::copy_n(all.begin(), count, hits.begin());
    return int(count);
}

std::vector<Ref<Collider>> Physics::InCircle(Vec2 center, float radius, LayerMask layers) {
    return ListIn(CircleAt(center, radius), layers);
}
std::vector<Ref<Collider>> Physics::InBox(Vec2 center, Vec2 size, LayerMask layers, float degrees) {
    return ListIn(BoxAt(center, size, degrees), layers);
}
int Physics::InCircle(Vec2 center, float radius, LayerMask layers, std::span<Ref<Collider>> found) {
    return FillFrom(CircleAt(center, radius), layers, found);
}
int Physics::InBox(Vec2 center, Vec2 size, LayerMask layers, std::span<Ref<Collider>> found, float degrees) {
    return FillFrom(BoxAt(center, size, degrees), layers, found);
}

void Physics::Start() {
    Layers::Reset();
    PhysicsWorld::current = std::make_unique<PhysicsWorld>();
}
void Physics::Stop() {
    PhysicsWorld::current.reset();
}
void Physics::Step(float seconds) {
    PhysicsWorld::current->Step(seconds);
}
