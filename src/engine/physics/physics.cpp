#include "engine/physics/physics.h"

#include "engine/physics/world.h"

namespace {
// Walks everything along a ray. `visit(collider, part, normal)` says how much of the way is still of interest.
class RayWalk {
public:
    RayWalk(Vec2 from, Vec2 way, LayerMask layers) : ray_{from, way}, layers_(layers) {}

    template <class Found> void Run(const Found& found) {
        PhysicsWorld& world = *PhysicsWorld::current;
        Vec2 back = -ray_.way.Unit();
        for (Collider* collider : world.longOnes)
            if (const auto& its = PhysicsWorld::StateOf(*collider);
                layers_.Has(its.layer) && its.shape.Contains(ray_.from))
                ray_.part = found(*collider, 0.f, back);
        Vec2 to = ray_.from + ray_.way;
        if (!((to - ray_.from).LengthSquared() > 0)) return; // so short that rounding swallows it: Box2D would give up
        world.EachTree(layers_, [&](const b2DynamicTree& tree) {
            if (ray_.part <= 0) return;
            Callback<Found> callback{*this, tree, found, back};
            tree.RayCast(&callback, {{ray_.from.x, ray_.from.y}, {to.x, to.y}, ray_.part});
        });
    }

private:
    template <class Found> struct Callback {
        RayWalk& walk;
        const b2DynamicTree& tree;
        const Found& found;
        Vec2 back;

        float RayCastCallback(const b2RayCastInput&, int id) {
            const Proxy& proxy = *static_cast<const Proxy*>(tree.GetUserData(id));
            const Shape& shape = PhysicsWorld::StateOf(*proxy.collider).shape;
            Sweep ray = walk.ray_;
            bool hit = false;
            if (proxy.edge != Proxy::kWhole) {
                hit = HitEdge(ray, shape, proxy.edge);
            } else if (shape.Contains(ray.from)) {
                hit = true;
                ray.part = 0;
                ray.normal = back;
            } else if (shape.kind == Shape::Circle) {
                hit = ray.HitCircle(shape.center, shape.radius);
            } else {
                for (size_t i = 0; i < shape.EdgeCount(); ++i) hit = HitEdge(ray, shape, i) || hit;
            }
            if (hit) walk.ray_.part = found(*proxy.collider, ray.part, ray.normal);
            return walk.ray_.part;
        }
        static bool HitEdge(Sweep& ray, const Shape& shape, size_t edge) {
            Vec2 a = shape.EdgeStart(edge), b = shape.EdgeEnd(edge);
            return ray.HitEdge(a, b) || (shape.kind == Shape::Line && ray.HitEdge(b, a));
        }
    };

    Sweep ray_;
    LayerMask layers_;
};

// Returns an empty way when there is nothing to look along.
Vec2 WayOf(Vec2 direction, float length) {
    return std::isfinite(length) && length > 0 ? direction.Unit() * length : Vec2();
}

std::vector<RayHit> allHits; // kept for its memory

void FindAll(Vec2 from, Vec2 way, LayerMask layers) {
    allHits.clear();
    if (!PhysicsWorld::current || way == Vec2()) return;
    PhysicsWorld::current->Refresh();
    uint32_t look = ++PhysicsWorld::current->look;
    float length = way.Length();
    RayWalk(from, way, layers).Run([&](Collider& collider, float part, Vec2 normal) {
        uint32_t& seen = PhysicsWorld::StateOf(collider).seen;
        RayHit hit{collider, from + way * part, normal, part * length};
        if (std::exchange(seen, look) != look) {
            allHits.push_back(hit);
        } else { // another edge of the same one
            auto known = std::find_if(allHits.begin(), allHits.end(),
                                      [&](const RayHit& other) { return other.collider == &collider; });
            if (hit.distance < known->distance) *known = hit;
        }
        return 1.f;
    });
    std::sort(allHits.begin(), allHits.end(), [](const RayHit& a, const RayHit& b) { return a.distance < b.distance; });
}

template <class Found> void FindIn(const Shape& area, LayerMask layers, const Found& found) {
    if (!PhysicsWorld::current) return;
    PhysicsWorld& world = *PhysicsWorld::current;
    world.Refresh();
    uint32_t look = ++world.look;
    auto consider = [&](Collider& collider, auto overlaps) {
        auto& state = PhysicsWorld::StateOf(collider);
        if (state.seen == look || !layers.Has(state.layer) || !overlaps(state.shape)) return;
        state.seen = look;
        found(collider);
    };
    for (Collider* collider : world.longOnes)
        consider(*collider, [&](const Shape& shape) { return shape.Contains(area.AnyPoint()); });
    world.Near(area.Bounds(), layers, [&](const Proxy& proxy) {
        consider(*proxy.collider, [&](const Shape& shape) {
            return proxy.edge == Proxy::kWhole
                       ? Overlap(area, shape)
                       : area.TouchesEdge(shape.EdgeStart(proxy.edge), shape.EdgeEnd(proxy.edge));
        });
    });
}

const Shape& CircleAt(Vec2 center, float radius) {
    static Shape shape;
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

int FillFrom(const Shape& area, LayerMask layers, std::span<Ref<Collider>> found) {
    size_t count = 0;
    FindIn(area, layers, [&](Collider& collider) {
        if (count < found.size()) found[count++] = collider;
    });
    return int(count);
}
}

RayHit Physics::Ray(Vec2 from, Vec2 direction, float length, LayerMask layers) {
    Vec2 way = WayOf(direction, length);
    RayHit nearest;
    if (!PhysicsWorld::current || way == Vec2()) return nearest;
    PhysicsWorld::current->Refresh();
    Collider* hit = nullptr;
    float nearestPart = 1;
    RayWalk(from, way, layers).Run([&](Collider& collider, float part, Vec2 normal) {
        hit = &collider;
        nearest.normal = normal;
        return nearestPart = part;
    });
    if (!hit) return nearest;
    nearest.collider = *hit;
    nearest.point = from + way * nearestPart;
    nearest.distance = way.Length() * nearestPart;
    return nearest;
}

std::vector<RayHit> Physics::RayAll(Vec2 from, Vec2 direction, float length, LayerMask layers) {
    FindAll(from, WayOf(direction, length), layers);
    return allHits;
}

int Physics::RayAll(Vec2 from, Vec2 direction, float length, LayerMask layers, std::span<RayHit> hits) {
    FindAll(from, WayOf(direction, length), layers);
    size_t count = std::min(hits.size(), allHits.size());
    std::copy_n(allHits.begin(), count, hits.begin());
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
