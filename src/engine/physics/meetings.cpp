#include "engine/objects/event.h"
#include "engine/physics/world.h"
#include "engine/scratch.h"

// What happens when things meet: who is told, when trigger pairs begin and end, and the flight of projectiles.

namespace {
constexpr int kMostHits = 32; // in one step of one projectile: a bullet in a wedge turns for ever
constexpr float kThinnestRay = 0.02f;
constexpr float kDepth = 0.01f;  // how far a projectile is put into what it hit, so that they count as touching
constexpr float kParted = 0.05f; // a projectile farther off than this has left
constexpr float kSameMoment = 0.001f;
constexpr float kAlongWall = 0.02f; // the sine of the angle up to which a way along a wall doesn't lead away from it

// Calls `call(component)` for all components of the object as they are now. Whoever is told may add, destroy and switch
// off anything.
template <class Call> void TellObject(SceneObject& object, const char* event, const Call& call) {
    if (!object.IsActive()) return;
    Scratch<Ref<Component>> receivers;
    object.VisitComponents<Component>([&](Component& component) { receivers.emplace_back(component); });
    for (const Ref<Component>& receiver : receivers) {
        Component* component = receiver.Get();
        if (!component || !component->Object().IsActive()) continue;
        Guard(component, event, [&] { call(*component); });
    }
}

// Tells the object with the collider, then the one with its body. A collider that has just been hung on the body of the
// other one is no news to that body.
template <class Call> void Tell(Collider& collider, const Ref<Collider>& other, const char* event, const Call& call) {
    const Ref<Body> body = collider.GetBody();
    const SceneObject* otherObject = &other->Object();
    TellObject(collider.Object(), event, call);
    if (!body) return;
    const bool isSameObject = &body->Object() == &collider.Object();
    const bool isOtherObject = &body->Object() == otherObject;
    if (!isSameObject && !isOtherObject) TellObject(body->Object(), event, call);
}

void TellEntered(Collider& collider, const Ref<Collider>& other) {
    Tell(collider, other, "TriggerEntered", [&](Component& component) { component.TriggerEntered(other); });
}

void TellLeft(Collider& collider, const Ref<Collider>& other) {
    Tell(collider, other, "TriggerLeft", [&](Component& component) { component.TriggerLeft(other); });
}

void TellCollided(const Ref<Collider>& own, const Ref<Collider>& other, std::span<const Collision::Contact> contacts) {
    const Collision collision{own, other, contacts};
    Tell(*own, other, "Collided", [&](Component& component) { component.Collided(collision); });
}

bool IsFlyingCircle(const Collider& collider) {
    const auto& state = PhysicsWorld::StateOf(collider);
    return state.body && state.body->isSwept && state.shape.kind == Shape::Circle;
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

// Only a circle can be swept, so the largest one that fits into the front end of the shape flies in its place.
Sweep LeadingCircle(const Shape& shape, Vec2 way) {
    if (shape.kind == Shape::Circle) return {shape.center, way, std::max(shape.radius, kThinnestRay)};
    const Vec2 center = (shape.Bounds().min + shape.Bounds().max) / 2;
    const Vec2 ahead = way.Unit(), aside{-ahead.y, ahead.x};
    float halfLength = 0, halfWidth = 0;
    for (Vec2 point : shape.points) {
        halfLength = std::max(halfLength, (point - center).Dot(ahead));
        halfWidth = std::max(halfWidth, std::abs((point - center).Dot(aside)));
    }
    const float radius = std::max(std::min(halfLength, halfWidth), kThinnestRay);
    const Vec2 front = center + ahead * std::max(halfLength - radius, 0.f);
    return {front, way, radius};
}

// Returns which part of its way a projectile flies until it is a little inside what it hits.
float PartUntilInside(float partUntilHit, float wayLength) {
    return std::min(partUntilHit + kDepth / std::max(wayLength, kDepth), 1.f);
}
}

// Colliders of one body never touch each other; nor do those of one object without a body.
bool PhysicsWorld::MayTouch(const Collider& a, const Collider& b) {
    const Collider::State &first = StateOf(a), &second = StateOf(b);
    if (!first.isPresent || !second.isPresent || !Layers::Touch(first.layer, second.layer)) return false;
    const bool hasBody = first.body || second.body;
    const bool belongTogether = hasBody ? first.body == second.body : &a.Object() == &b.Object();
    return !belongTogether && !a.Ignores(b);
}

bool PhysicsWorld::MayPair(const Collider& a, const Collider& b) {
    return (IsTrigger(a) || IsTrigger(b)) && MayTouch(a, b);
}

bool PhysicsWorld::IsThere(const Ref<Collider>& collider) {
    return collider && StateOf(*collider).isPresent && !collider->Object().IsDoomed();
}

// The pair begins now. Whoever is told may end it at once, or destroy one of the two.
void PhysicsWorld::BeginPair(Collider& a, Collider& b) {
    StateOf(a).touching.push_back(&b);
    StateOf(b).touching.push_back(&a);
    const Ref<Collider> first = a, second = b;
    untold_ = {&b, &a}; // so nobody tells b that it left a before it knows that they met
    TellEntered(a, second);
    untold_ = {};
    if (!first || !second) return;
    // A bullet that ends at its first touch still is news to what it hit, which is then told at once that it left.
    const bool isOver = !Has(StateOf(a).touching, b);
    TellEntered(b, first);
    if (isOver && first && second) TellLeft(b, first);
}

// The pair ends now. Who hasn't been told yet that it began isn't told that it ended.
void PhysicsWorld::EndPair(Collider& a, Collider& b) {
    std::erase(StateOf(a).touching, &b);
    std::erase(StateOf(b).touching, &a);
    const Ref<Collider> first = a, second = b;
    const auto wasTold = [&](Collider& one, Collider& other) { return untold_ != std::pair(&one, &other); };
    if (wasTold(a, b)) TellLeft(a, second);
    if (first && second && wasTold(b, a)) TellLeft(b, first);
}

void PhysicsWorld::EndPairs(Collider& collider, Pairs which) {
    const std::vector<Collider*>& touching = StateOf(collider).touching;
    for (size_t count = touching.size(); count > 0; --count) {
        if (count > touching.size()) continue; // whoever was told ended others
        Collider& other = *touching[count - 1];
        if (which == Pairs::All || !IsTrigger(other)) EndPair(collider, other);
    }
}

// Its pairs may begin or end, because it moved or changed. That is looked into when the step is nearly over.
void PhysicsWorld::CheckPairsLater(Collider& collider) {
    Collider::State& state = StateOf(collider);
    if (state.checksPairs) return;
    state.checksPairs = true;
    toCheck_.push_back(&collider);
}

// Finds the trigger pairs that end and begin with this step, and only then tells of them: whoever is told may move and
// remove anything.
void PhysicsWorld::CheckPairs() {
    checking_.swap(toCheck_);
    for (Collider* collider : checking_) {
        if (!collider) continue; // it was removed meanwhile
        StateOf(*collider).checksPairs = false;
        ++search;
        FindEntered(*collider);
        FindParted(*collider);
    }
    checking_.clear();

    for (const auto& [a, b] : parted_) {
        const bool isPair = a && b && Has(StateOf(*a).touching, *b);
        if (isPair) EndPair(*a, *b);
    }
    parted_.clear();
    for (const auto& [a, b] : entered_) {
        const bool isNew = IsThere(a) && IsThere(b) && !Has(StateOf(*a).touching, *b);
        if (isNew) BeginPair(*a, *b);
    }
    entered_.clear();
}

// Finds all that makes a pair with the collider now, marks it as found by this search, and notes what is new.
void PhysicsWorld::FindEntered(Collider& collider) {
    const Collider::State& state = StateOf(collider);
    if (!state.isPresent || IsFlyingCircle(collider)) return; // its flight has met everything ahead of such a circle
    const auto isWanted = [&](const Collider& other) {
        return StateOf(other).foundBy != search && MayPair(collider, other);
    };
    const auto found = [&](Collider& other) {
        StateOf(other).foundBy = search;
        if (!Has(state.touching, other)) entered_.push_back({collider, other});
    };
    Near(state.shape.Bounds(), Layers::TouchedBy(state.layer), [&](const Proxy& proxy) {
        if (isWanted(*proxy.collider) && Touches(state.shape, proxy)) found(*proxy.collider);
    });
    // What lies deep inside a long outline is near none of its edges.
    for (Collider* outline : longOnes)
        if (isWanted(*outline) && StateOf(*outline).shape.Contains(state.shape.AnyPoint())) found(*outline);
}

// Notes which pairs of the collider are over: those that FindEntered has not found again just now.
void PhysicsWorld::FindParted(Collider& collider) {
    for (Collider* other : StateOf(collider).touching) {
        const bool wasFound = StateOf(*other).foundBy == search;
        if (!wasFound && !IsStillNear(collider, *other)) parted_.push_back({collider, *other});
    }
}

// A flying circle barely touches what it has hit. So their pair only ends when there is a gap between them.
bool PhysicsWorld::IsStillNear(const Collider& a, const Collider& b) {
    if (!MayPair(a, b)) return false;
    if (IsFlyingCircle(a)) return IsNear(StateOf(a).shape, StateOf(b).shape);
    if (IsFlyingCircle(b)) return IsNear(StateOf(b).shape, StateOf(a).shape);
    return false;
}

// Tells both sides of each solid contact that began in this step.
void PhysicsWorld::TellContacts() {
    for (const NewContact& contact : newContacts_) {
        const auto& [a, b, firstPoint, pointCount] = contact;
        if (!IsThere(a) || !IsThere(b)) continue; // whoever was told earlier took one of them away
        TellCollided(a, b, std::span(pointsTowardA_).subspan(firstPoint, pointCount));
        if (a && b) TellCollided(b, a, std::span(pointsTowardB_).subspan(firstPoint, pointCount));
    }
    newContacts_.clear();
}

// Moves all projectiles. The list is made first, because whoever is hit may add and remove bodies.
void PhysicsWorld::FlyAll(float seconds) {
    flying_.clear();
    for (Body* body : bodies_)
        if (body->isSwept) flying_.emplace_back(*body);
    for (const Ref<Body>& body : flying_)
        if (IsFlying(body)) Fly(*body, seconds);
}

bool PhysicsWorld::IsFlying(const Ref<Body>& body) {
    return body && IsLive(*body) && body->isSimulated && body->isSwept && !body->Object().IsDoomed();
}

// Moves a projectile from hit to hit until the step is over. Whoever is told of a hit may turn it, stop it or remove
// it: the rest of the step is flown with the velocity that it has then.
void PhysicsWorld::Fly(Body& body, float seconds) {
    SceneObject& object = body.Object();
    if (!body.isKinematic) body.velocity.y -= Physics::kGravity * body.gravityScale * seconds;
    if (body.angularVelocity != 0)
        object.SetWorldRotation(Rotation(object.World().rotation + body.angularVelocity * seconds));

    const Ref<Body> self = body;
    float secondsLeft = seconds;
    for (int hits = 0; hits < kMostHits && IsFlying(self); ++hits) {
        BringUpToDate();
        const Vec2 way = body.velocity * secondsLeft;
        const float length = way.Length();
        const Hit hit = FirstHit(body, way);
        const float part = hit.other ? PartUntilInside(hit.part, length) : 1;
        if (length > 0) object.SetPosition(object.Position() + Vec3(way * part));
        if (!hit.other) return;

        secondsLeft *= 1 - hit.part;
        BringUpToDate();
        const bool isBackAtIt = Has(StateOf(*hit.own).touching, *hit.other); // after it left it within this step
        if (isBackAtIt) EndPair(*hit.own, *hit.other);
        if (IsFlying(self) && IsThere(hit.own) && IsThere(hit.other)) BeginPair(*hit.own, *hit.other);
    }
}

// Returns what the projectile meets first on its way, with any of its colliders.
PhysicsWorld::Hit PhysicsWorld::FirstHit(const Body& body, Vec2 way) {
    Hit first;
    for (Collider* collider : StateOf(body).colliders) {
        const Collider::State& state = StateOf(*collider);
        const bool rests = way == Vec2() && !state.checksPairs; // then others have to come to it
        if (state.isPresent && !rests) first = NearerHit(*collider, way, first);
    }
    return first;
}

// Returns what one collider of a projectile meets on its way, or `firstSoFar` when that comes before.
PhysicsWorld::Hit PhysicsWorld::NearerHit(Collider& own, Vec2 way, const Hit& firstSoFar) {
    const Sweep sweep = LeadingCircle(StateOf(own).shape, way);
    Flight flight{own, sweep, kSameMoment / std::max(way.Length(), kSameMoment), firstSoFar};
    const Box nearWay = Box::Of(sweep.from, sweep.from + way).Grown(sweep.radius);
    ++search;
    // A flight that starts deep inside a long outline is near none of its edges.
    for (Collider* outline : longOnes) {
        const Shape& shape = StateOf(*outline).shape;
        const bool mayContainStart = shape.kind == Shape::Outside || shape.Bounds().Meets(nearWay);
        if (mayContainStart) MeetAtStart(flight, *outline);
    }
    faces_.clear();
    Near(nearWay, Layers::TouchedBy(StateOf(own).layer), [&](const Proxy& proxy) {
        Collider& other = *proxy.collider;
        MeetAtStart(flight, other);
        if (!StateOf(other).isAhead) return;
        if (StateOf(other).shape.kind == Shape::Circle)
            MeetCircle(flight, other);
        else
            AddFaces(proxy, nearWay);
    });
    MeetFacesAtStart(flight);
    MeetFacesAhead(flight);
    return flight.first;
}

// Meets the other one at once if the flight starts inside it. Notes in `isAhead` whether it may be met on the way.
void PhysicsWorld::MeetAtStart(Flight& flight, Collider& other) const {
    Collider::State& its = StateOf(other);
    if (its.foundBy == search) return; // by another edge, and all of this is known
    its.foundBy = search;
    its.isAhead = false;
    if (!MayTouch(flight.own, other)) return;

    its.isTouched = Has(StateOf(flight.own).touching, other);
    const bool startsInside = its.shape.Contains(flight.sweep.from);
    if (startsInside && !its.isTouched) Offer(flight, other, 0);
    its.isAhead = !startsInside;
}

void PhysicsWorld::MeetCircle(Flight& flight, Collider& other) {
    const Collider::State& its = StateOf(other);
    if (its.isTouched) return;
    const float reach = flight.sweep.radius + its.shape.radius;
    const bool touchesAtStart = (flight.sweep.from - its.shape.center).LengthSquared() <= reach * reach;
    if (touchesAtStart) return Offer(flight, other, 0);
    Sweep ahead = flight.sweep;
    if (ahead.StopAtCircle(its.shape.center, its.shape.radius)) Offer(flight, other, ahead.part);
}

// Adds the edges near the way to `faces_`. The proxy stands for all edges of a collider, or for one.
void PhysicsWorld::AddFaces(const Proxy& proxy, const Box& nearWay) {
    const Shape& shape = StateOf(*proxy.collider).shape;
    const bool isWhole = proxy.edge == Proxy::kWhole;
    const size_t from = isWhole ? 0 : proxy.edge;
    const size_t to = isWhole ? shape.EdgeCount() : proxy.edge + 1;
    for (size_t i = from; i < to; ++i) {
        const Vec2 start = shape.EdgeStart(i), end = shape.EdgeEnd(i);
        if (!Box::Of(start, end).Meets(nearWay)) continue;
        faces_.push_back({proxy.collider, start, end});
        if (shape.kind == Shape::Line) faces_.push_back({proxy.collider, end, start}); // it has two sides
    }
}

// Meets the walls that the shape touches when its flight starts. One that it touched before isn't met again, unless the
// way leads off from this side of it: then another side may still be ahead.
void PhysicsWorld::MeetFacesAtStart(Flight& flight) const {
    const Sweep& sweep = flight.sweep;
    for (const Face& face : faces_) {
        Collider::State& its = StateOf(*face.collider);
        const Vec2 off = NearestOnEdge(sweep.from, face.start, face.end) - sweep.from;
        const bool isAway = off.LengthSquared() > sweep.radius * sweep.radius;
        if (!its.isAhead || isAway) continue;
        if (!its.isTouched) {
            Offer(flight, *face.collider, 0);
            its.isAhead = false;
            continue;
        }
        const Vec2 edge = face.end - face.start, outward{edge.y, -edge.x};
        const bool staysAtWall = sweep.way.Dot(outward) <= kAlongWall * sweep.way.Length() * edge.Length();
        if (staysAtWall) its.isAhead = false;
    }
}

void PhysicsWorld::MeetFacesAhead(Flight& flight) const {
    for (const Face& face : faces_) {
        if (!StateOf(*face.collider).isAhead) continue;
        Sweep ahead = flight.sweep;
        if (ahead.StopAtEdge(face.start, face.end)) Offer(flight, *face.collider, ahead.part);
    }
}

// Takes a hit for the flight's first one, unless another comes before. At the same moment markers come before the wall
// that they lie on.
void PhysicsWorld::Offer(Flight& flight, Collider& other, float part) {
    if (other.Object().IsDoomed()) return;
    const Hit& first = flight.first;
    if (first.other) {
        const bool isEarlier = !(part > first.part - flight.moment);
        const bool isAtSameMoment = !isEarlier && part < first.part + flight.moment;
        const bool isMarkerOnWall = IsTrigger(other) && !IsTrigger(*first.other);
        if (!isEarlier && !(isAtSameMoment && isMarkerOnWall)) return;
    }
    flight.first = {&flight.own, &other, part};
}
