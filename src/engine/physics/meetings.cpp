#include "engine/objects/event.h"
#include "engine/physics/world.h"

// What happens when things meet: who is told, when trigger pairs begin and end, and the flight of projectiles.

namespace {
constexpr int kMostHits = 32; // in one step of one projectile: a bullet in a wedge turns for ever
constexpr float kThinnestRay = 0.02f;
constexpr float kDepth = 0.01f;  // how far a projectile is put into what it hit, so that they count as touching
constexpr float kParted = 0.05f; // a projectile farther off than this has left
constexpr float kSameMoment = 0.001f;

// Whoever is told may add, destroy and switch off anything, and so cause others to be told: their lists follow ours.
std::vector<Ref<Component>> receivers;

template <class Call> void TellObject(SceneObject& object, const char* event, const Call& call) {
    if (!object.IsActive()) return;
    size_t from = receivers.size();
    object.VisitComponents<Component>([](Component& component) { receivers.emplace_back(component); });
    size_t to = receivers.size();
    for (size_t i = from; i < to; ++i) {
        Component* component = receivers[i].Get();
        if (!component || !component->Object().IsActive()) continue;
        try {
            call(*component);
        } catch (...) {
            Guard(component, event, [] { throw; });
        }
    }
    receivers.resize(from);
}

// Tells the object with the collider, then the one with its body. A collider that has just been hung on the body of the
// other one is no news to that body.
template <class Call> void Tell(Collider& collider, const Ref<Collider>& other, const char* event, const Call& call) {
    Ref<Body> body = collider.GetBody();
    const SceneObject* otherObject = &other->Object();
    TellObject(collider.Object(), event, call);
    if (body && &body->Object() != &collider.Object() && &body->Object() != otherObject)
        TellObject(body->Object(), event, call);
}

bool IsNear(const Shape& circle, const Shape& other) {
    Shape grown;
    grown.center = circle.center;
    grown.radius = circle.radius + kParted;
    return Overlap(grown, other);
}

bool Has(const std::vector<Collider*>& list, const Collider& collider) {
    return std::find(list.begin(), list.end(), &collider) != list.end();
}

// Returns the circle that leads a flying shape.
Sweep LeadOf(const Shape& shape, Vec2 way) {
    Sweep sweep{shape.center, way, std::max(shape.radius, kThinnestRay)};
    if (shape.kind == Shape::Circle) return sweep;
    const Box& box = shape.Bounds();
    sweep.from = (box.min + box.max) / 2;
    Vec2 ahead = way.Unit(), aside{-ahead.y, ahead.x};
    float length = 0, width = 0;
    for (Vec2 point : shape.points) {
        length = std::max(length, (point - sweep.from).Dot(ahead));
        width = std::max(width, std::abs((point - sweep.from).Dot(aside)));
    }
    sweep.radius = std::max(std::min(length, width), kThinnestRay);
    sweep.from += ahead * std::max(length - sweep.radius, 0.f);
    return sweep;
}
}

bool PhysicsWorld::MayTouch(const Collider& a, const Collider& b) {
    const Collider::State &first = StateOf(a), &second = StateOf(b);
    if (!first.isPresent || !second.isPresent || !Layers::Touch(first.layer, second.layer)) return false;
    if (first.body || second.body ? first.body == second.body : &a.Object() == &b.Object()) return false;
    return !a.Ignores(b);
}

bool PhysicsWorld::IsThere(const Ref<Collider>& collider) {
    return collider && StateOf(*collider).isPresent && !collider->Object().IsDoomed();
}

void PhysicsWorld::Look(Collider& collider) {
    if (std::exchange(StateOf(collider).mustLook, true)) return;
    looking_.push_back(&collider);
}

void PhysicsWorld::Begin(Collider& a, Collider& b) {
    StateOf(a).touching.push_back(&b);
    StateOf(b).touching.push_back(&a);
    Ref<Collider> first = a, second = b;
    untold_ = {&b, &a};
    Tell(a, second, "TriggerEntered", [&](Component& component) { component.TriggerEntered(second); });
    untold_ = {};
    if (!first || !second) return;
    // A bullet that ends at its first touch still is news to what it hit, which is then told at once that it left.
    bool isOver = !Has(StateOf(a).touching, b);
    Tell(b, first, "TriggerEntered", [&](Component& component) { component.TriggerEntered(first); });
    if (isOver && first && second)
        Tell(b, first, "TriggerLeft", [&](Component& component) { component.TriggerLeft(first); });
}

void PhysicsWorld::End(Collider& a, Collider& b) {
    std::erase(StateOf(a).touching, &b);
    std::erase(StateOf(b).touching, &a);
    Ref<Collider> first = a, second = b;
    if (untold_ != std::pair(&a, &b))
        Tell(a, second, "TriggerLeft", [&](Component& component) { component.TriggerLeft(second); });
    if (first && second && untold_ != std::pair(&b, &a))
        Tell(b, first, "TriggerLeft", [&](Component& component) { component.TriggerLeft(first); });
}

void PhysicsWorld::EndPairs(Collider& collider, bool withSolidOnly) {
    std::vector<Collider*>& touching = StateOf(collider).touching;
    for (size_t i = touching.size(); i-- > 0;) {
        if (i >= touching.size()) continue; // whoever was told ended others
        if (!withSolidOnly || !IsTrigger(*touching[i])) End(collider, *touching[i]);
    }
}

void PhysicsWorld::FindMeetings(Collider& collider) {
    Collider::State& state = StateOf(collider);
    state.mustLook = false;
    ++look;
    bool isTrigger = IsTrigger(collider), isCircle = state.shape.kind == Shape::Circle;
    bool isSwept = state.body && state.body->isSwept;
    auto meet = [&](Collider& other, auto overlaps) {
        Collider::State& its = StateOf(other);
        if (its.seen == look || !(isTrigger || IsTrigger(other)) || !MayTouch(collider, other) || !overlaps()) return;
        its.seen = look;
        if (!Has(state.touching, other)) entered_.push_back({collider, other});
    };
    if (state.isPresent && !(isSwept && isCircle)) { // the sweep has met everything ahead of a flying circle
        Near(state.shape.Bounds(), Layers::TouchedBy(state.layer), [&](const Proxy& proxy) {
            const Shape& its = StateOf(*proxy.collider).shape;
            meet(*proxy.collider, [&] {
                return proxy.edge == Proxy::kWhole
                           ? Overlap(state.shape, its)
                           : state.shape.TouchesEdge(its.EdgeStart(proxy.edge), its.EdgeEnd(proxy.edge));
            });
        });
        for (Collider* other : longOnes)
            meet(*other, [&] { return StateOf(*other).shape.Contains(state.shape.AnyPoint()); });
    }
    for (Collider* other : state.touching) {
        Collider::State& its = StateOf(*other);
        if (its.seen == look) continue;
        bool stays = (isTrigger || IsTrigger(*other)) && MayTouch(collider, *other);
        if (stays) {
            bool itIsSwept = its.body && its.body->isSwept;
            if (isSwept && isCircle)
                stays = IsNear(state.shape, its.shape);
            else if (itIsSwept && its.shape.kind == Shape::Circle)
                stays = IsNear(its.shape, state.shape);
            else
                stays = false;
        }
        if (!stays) left_.push_back({collider, *other});
    }
}

void PhysicsWorld::TellMeetings() {
    for (size_t i = 0; i < left_.size(); ++i) {
        const Meeting& pair = left_[i];
        if (pair.a && pair.b && Has(StateOf(*pair.a).touching, *pair.b)) End(*pair.a, *pair.b);
    }
    left_.clear();
    for (size_t i = 0; i < entered_.size(); ++i) {
        auto [a, b] = std::pair(entered_[i].a.Get(), entered_[i].b.Get());
        if (IsThere(a) && IsThere(b) && !Has(StateOf(*a).touching, *b)) Begin(*a, *b);
    }
    entered_.clear();
}

void PhysicsWorld::TellContacts() {
    for (size_t i = 0; i < contacts_.size(); ++i) {
        const Meeting& pair = contacts_[i];
        std::span points(contactPoints_);
        if (!IsThere(pair.a) || !IsThere(pair.b)) continue; // an earlier handler took one of them away
        for (bool second : {false, true}) {
            if (!pair.a || !pair.b) break;
            // Normals toward b stand first, those toward a behind them.
            size_t from = pair.firstContact + (second ? 0 : pair.contactCount);
            Collision collision{second ? pair.b : pair.a, second ? pair.a : pair.b,
                                points.subspan(from, pair.contactCount)};
            Ref<Collider> told = collision.own;
            Tell(*told, collision.other, "Collided", [&](Component& component) { component.Collided(collision); });
        }
    }
    contacts_.clear();
}

void PhysicsWorld::Fly(Body& body, float seconds) {
    SceneObject& object = body.Object();
    auto flies = [&, self = Ref<Body>(body)] {
        return self && StateOf(body).isLive && body.isSimulated && body.isSwept && !object.IsDoomed();
    };
    if (!flies()) return;
    if (!body.isKinematic) body.velocity.y -= Physics::kGravity * body.gravityScale * seconds;
    if (body.angularVelocity != 0)
        object.SetWorldRotation(Rotation(object.World().rotation + body.angularVelocity * seconds));

    float left = seconds;
    for (int hits = 0; hits < kMostHits && flies(); ++hits) {
        Refresh();
        Vec2 way = body.velocity * left;
        Hit hit = FirstHit(body, way);
        float length = way.Length(), part = hit.other ? std::min(hit.part + kDepth / std::max(length, kDepth), 1.f) : 1;
        if (length > 0) object.SetPosition(object.Position() + Vec3(way * part));
        if (!hit.other) return;
        left *= 1 - hit.part;
        Refresh();
        // The shape is back at a wall that it has left within this step.
        if (Has(StateOf(*hit.own).touching, *hit.other)) End(*hit.own, *hit.other);
        if (flies() && IsThere(hit.own) && IsThere(hit.other)) Begin(*hit.own, *hit.other);
    }
}

PhysicsWorld::Hit PhysicsWorld::FirstHit(Body& body, Vec2 way) {
    Hit first;
    for (Collider* collider : StateOf(body).colliders) {
        const Collider::State& state = StateOf(*collider);
        bool rests = way == Vec2() && !state.mustLook; // then others have to come to it
        if (state.isPresent && !rests) FirstHit(*collider, way, first);
    }
    return first;
}

void PhysicsWorld::FirstHit(Collider& own, Vec2 way, Hit& first) {
    const Collider::State& state = StateOf(own);
    const Flight flight{own, LeadOf(state.shape, way), kSameMoment / std::max(way.Length(), kSameMoment), first};
    const Box box = Box::Of(flight.sweep.from, flight.sweep.from + way).Grown(flight.sweep.radius);
    ++look;
    faces_.clear();
    for (Collider* other : longOnes)
        if (StateOf(*other).shape.kind == Shape::Outside || StateOf(*other).shape.Bounds().Meets(box))
            IsAhead(flight, *other); // which also meets it when the shape starts inside
    Near(box, Layers::TouchedBy(state.layer), [&](const Proxy& proxy) {
        if (!IsAhead(flight, *proxy.collider)) return;
        if (StateOf(*proxy.collider).shape.kind == Shape::Circle)
            MeetCircle(flight, *proxy.collider);
        else
            AddFaces(proxy, box);
    });
    MeetFaces(flight);
}

// At the same moment markers come before the wall that they lie on.
void PhysicsWorld::Offer(const Flight& flight, Collider& other, float part) {
    Hit& first = flight.first;
    if (first.other && part > first.part - flight.moment &&
        !(part < first.part + flight.moment && IsTrigger(other) && !IsTrigger(*first.other)))
        return;
    if (!other.Object().IsDoomed()) first = {&flight.own, &other, part};
}

// Returns true when the other one may still be met on the way. What the shape starts inside of is met at once.
bool PhysicsWorld::IsAhead(const Flight& flight, Collider& other) const {
    Collider::State& its = StateOf(other);
    if (its.seen == look) return !its.isPassed;
    its.seen = look;
    its.isPassed = true;
    if (!MayTouch(flight.own, other)) return false;
    its.isTouched = Has(StateOf(flight.own).touching, other);
    if (its.shape.Contains(flight.sweep.from)) {
        if (!its.isTouched) Offer(flight, other, 0);
        return false;
    }
    its.isPassed = false;
    return true;
}

void PhysicsWorld::MeetCircle(const Flight& flight, Collider& other) {
    const Collider::State& its = StateOf(other);
    if (its.isTouched) return;
    const float reach = flight.sweep.radius + its.shape.radius;
    Sweep ahead = flight.sweep;
    if ((ahead.from - its.shape.center).LengthSquared() <= reach * reach)
        Offer(flight, other, 0);
    else if (ahead.HitCircle(its.shape.center, its.shape.radius))
        Offer(flight, other, ahead.part);
}

void PhysicsWorld::AddFaces(const Proxy& proxy, const Box& box) {
    const Shape& shape = StateOf(*proxy.collider).shape;
    const size_t from = proxy.edge == Proxy::kWhole ? 0 : proxy.edge;
    const size_t to = proxy.edge == Proxy::kWhole ? shape.EdgeCount() : proxy.edge + 1;
    for (size_t i = from; i < to; ++i) {
        const Vec2 a = shape.EdgeStart(i), b = shape.EdgeEnd(i);
        if (!Box::Of(a, b).Meets(box)) continue;
        faces_.push_back({proxy.collider, a, b});
        if (shape.kind == Shape::Line) faces_.push_back({proxy.collider, b, a});
    }
}

void PhysicsWorld::MeetFaces(const Flight& flight) const {
    const Sweep& sweep = flight.sweep;
    // A wall that the shape touches at its start is met now, or was before: then the shape must turn away to meet
    // another side of it.
    for (const Face& face : faces_) {
        Collider::State& its = StateOf(*face.collider);
        const Vec2 off = NearestOnEdge(sweep.from, face.a, face.b) - sweep.from, edge = face.b - face.a;
        if (its.isPassed || off.LengthSquared() > sweep.radius * sweep.radius) continue;
        if (!its.isTouched) Offer(flight, *face.collider, 0);
        if (!its.isTouched || sweep.way.Dot({edge.y, -edge.x}) <= 0.02f * sweep.way.Length() * edge.Length())
            its.isPassed = true;
    }
    for (const Face& face : faces_) {
        if (StateOf(*face.collider).isPassed) continue;
        Sweep ahead = sweep;
        if (ahead.HitEdge(face.a, face.b)) Offer(flight, *face.collider, ahead.part);
    }
}
