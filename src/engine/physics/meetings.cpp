#include "engine/objects/event.h"
#include "engine/physics/world.h"
#include "engine/scratch.h"

// What happens when things meet: who is told, when trigger pairs begin and end, and the flight of projectiles.

namespace {
constexpr int kMostHits = 32; // in one step of one projectile: a bullet in a wedge turns for ever
constexpr float kThinnestRay = 0.02f;
constexpr float kDepth = 0.01f;       // how far a projectile is put into what it hit, so that they count as touching
constexpr float kParted = 0.05f;      // a projectile farther off than this has left
constexpr float kSameMoment = 0.001f; // units of the way between hits that count as one
constexpr float kAlongWall = 0.02f;   // the sine of the angle up to which a way along a wall doesn't lead away from it

// Calls `call(component)` for all components that the object has now. They may add, destroy and switch off anything.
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

// Returns the body of a collider if that is on another object, which then also has to hear what the collider meets.
Ref<Body> BodyElsewhere(const Collider& collider, const Collider& met) {
    const Ref<Body> body = collider.GetBody();
    const bool isOnSameObject = body && &body->Object() == &collider.Object();
    const bool wasMetItself = body && &body->Object() == &met.Object(); // the collider was hung on what it has met
    return isOnSameObject || wasMetItself ? nullptr : body;
}

// Tells the object with the collider, and the one with its body, that it has met or left `other`.
template <class Call>
void TellObjectAndBody(Collider& collider, const Ref<Collider>& other, const char* event, const Call& call) {
    const Ref<Body> body = BodyElsewhere(collider, *other); // first, because whoever is told may destroy the colliders
    TellObject(collider.Object(), event, call);
    if (body) TellObject(body->Object(), event, call);
}

void TellEntered(Collider& collider, const Ref<Collider>& other) {
    TellObjectAndBody(collider, other, "TriggerEntered",
                      [&](Component& component) { component.TriggerEntered(other); });
}

void TellLeft(Collider& collider, const Ref<Collider>& other) {
    TellObjectAndBody(collider, other, "TriggerLeft", [&](Component& component) { component.TriggerLeft(other); });
}

void TellCollided(const Ref<Collider>& own, const Ref<Collider>& other, std::span<const Collision::Contact> contacts) {
    const Collision collision{own, other, contacts};
    TellObjectAndBody(*own, other, "Collided", [&](Component& component) { component.Collided(collision); });
}

bool IsFlyingCircle(const Collider& collider) {
    const auto& state = PhysicsWorld::StateOf(collider);
    return state.body && state.body->isSwept && state.shape.kind == Shape::Circle;
}

// Returns whether there is hardly a gap between a circle and another shape.
bool IsNear(const Shape& circle, const Shape& other) {
    Shape grown;
    grown.kind = Shape::Circle;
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

void FallAndSpin(Body& projectile, float seconds) {
    if (!projectile.isKinematic) projectile.velocity.y -= Physics::kGravity * projectile.gravityScale * seconds;
    if (projectile.angularVelocity == 0) return;
    SceneObject& object = projectile.Object();
    object.SetWorldRotation(Rotation(object.World().rotation + projectile.angularVelocity * seconds));
}

void MoveBy(Body& projectile, Vec2 way) {
    SceneObject& object = projectile.Object();
    if (way != Vec2()) object.SetPosition(object.Position() + Vec3(way));
}

// Returns whether the way leads off from the right side of the edge, and not only along it.
bool LeadsOff(Vec2 way, Vec2 start, Vec2 end) {
    const Vec2 edge = end - start, outward{edge.y, -edge.x};
    return way.Dot(outward) > kAlongWall * way.Length() * edge.Length();
}

bool StartsAtEdge(const Sweep& sweep, Vec2 start, Vec2 end) {
    const Vec2 toEdge = NearestOnEdge(sweep.from, start, end) - sweep.from;
    return toEdge.LengthSquared() <= sweep.radius * sweep.radius;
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

// Makes two colliders a pair, and tells both.
void PhysicsWorld::BeginPair(Collider& a, Collider& b) {
    StateOf(a).touching.push_back(&b);
    StateOf(b).touching.push_back(&a);
    const Ref<Collider> first = a, second = b;
    TellFirstOfPair(a, b);
    const bool areBothThere = first && second; // `a` may have destroyed one of the two when it was told
    if (areBothThere) TellSecondOfPair(a, b);
}

// Tells `a` that it has met `b`. If it parts them at once, `b` must not hear that before it hears that they have met.
void PhysicsWorld::TellFirstOfPair(Collider& a, Collider& b) {
    notYetTold_ = {.receiver = &b, .met = &a}; // TellParted asks for this; no other pair begins meanwhile
    TellEntered(a, b);
    notYetTold_ = {};
}

// Tells `b` that it has met `a`, which knows already. If that has parted them, like a bullet that ends at its first
// touch, `b` hears of both now.
void PhysicsWorld::TellSecondOfPair(Collider& a, Collider& b) {
    const Ref<Collider> first = a, second = b;
    const bool haveParted = !Has(StateOf(a).touching, b);
    TellEntered(b, first);
    if (haveParted && first && second) TellLeft(b, first);
}

// Tells a collider that another has left it, unless it is still to hear that they met: BeginPair tells it of both then.
void PhysicsWorld::TellParted(Collider& collider, const Ref<Collider>& other) {
    const bool knowsOfMeeting = notYetTold_ != News{.receiver = &collider, .met = other.Get()};
    if (knowsOfMeeting) TellLeft(collider, other);
}

// Parts two colliders and tells both.
void PhysicsWorld::EndPair(Collider& a, Collider& b) {
    std::erase(StateOf(a).touching, &b);
    std::erase(StateOf(b).touching, &a);
    const Ref<Collider> first = a, second = b;
    TellParted(a, second);
    const bool areBothThere = first && second; // whoever was told may have destroyed one
    if (areBothThere) TellParted(b, first);
}

// Ends the pairs of a collider with all others, or only with solid ones.
void PhysicsWorld::EndPairs(Collider& collider, Partners partners) {
    const std::vector<Collider*>& touching = StateOf(collider).touching;
    // Backwards, because each pair that ends leaves the list.
    for (size_t count = touching.size(); count > 0; --count) {
        if (count > touching.size()) continue; // whoever was told has ended further ones
        Collider& other = *touching[count - 1];
        const bool isMeant = partners == Partners::All || !IsTrigger(other);
        if (isMeant) EndPair(collider, other);
    }
}

// Called when a collider has moved or changed. At the end of the step, CheckPairs then looks which pairs begin or end.
void PhysicsWorld::CheckPairsLater(Collider& collider) {
    Collider::State& state = StateOf(collider);
    if (state.mustCheckPairs) return;
    state.mustCheckPairs = true;
    toCheck_.push_back(&collider);
}

// Finds the trigger pairs that end and begin with this step, and only then tells of them.
void PhysicsWorld::CheckPairs() {
    for (Collider* collider : toCheck_) {
        if (!collider) continue; // it was removed meanwhile
        StateOf(*collider).mustCheckPairs = false;
        NoteChangedPairs(*collider);
    }
    toCheck_.clear();
    ChangeNotedPairs();
}

// Ends the pairs that NoteChangedPairs has noted as parted, and then begins the new ones. Whoever is told of one may
// destroy colliders and end or begin others, so each is looked at again when its turn comes.
void PhysicsWorld::ChangeNotedPairs() {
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

// Compares whom the collider touches now with its pairs. Notes in `entered_` who is new, and in `parted_` who has left.
void PhysicsWorld::NoteChangedPairs(Collider& collider) {
    Scratch<Collider*> touchedNow;
    FindPartners(collider, touchedNow);
    const std::vector<Collider*>& pairs = StateOf(collider).touching;
    for (Collider* other : touchedNow)
        if (!Has(pairs, *other)) entered_.push_back({collider, *other});
    for (Collider* other : pairs) {
        const bool hasLeft = !Has(touchedNow, *other) && !IsFlightStillNear(collider, *other);
        if (hasLeft) parted_.push_back({collider, *other});
    }
}

// Lists the colliders that touch this one and may make a trigger pair with it.
void PhysicsWorld::FindPartners(const Collider& collider, std::vector<Collider*>& partners) {
    const Collider::State& state = StateOf(collider);
    const bool isMetInFlight = IsFlyingCircle(collider); // all that such a circle touches, its flight has met already
    if (!state.isPresent || isMetInFlight) return;

    // A long outline comes up once for each of its edges.
    const auto isNew = [&](const Collider& other) { return !Has(partners, other) && MayPair(collider, other); };
    Near(state.shape.Bounds(), Layers::TouchedBy(state.layer), [&](const Proxy& proxy) {
        if (isNew(*proxy.collider) && Touches(state.shape, proxy)) partners.push_back(proxy.collider);
    });
    // What lies deep inside a long outline is near none of its edges.
    for (Collider* outline : longOnes)
        if (isNew(*outline) && StateOf(*outline).shape.Contains(state.shape.AnyPoint())) partners.push_back(outline);
}

// Returns whether one of the two is a flying circle with hardly a gap to the other. Such a circle barely touches what
// it has hit, so it would seem to have left it at once.
bool PhysicsWorld::IsFlightStillNear(const Collider& a, const Collider& b) {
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
        TellCollided(a, b, std::span(contactsForA_).subspan(firstPoint, pointCount));
        if (a && b) TellCollided(b, a, std::span(contactsForB_).subspan(firstPoint, pointCount));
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
// it: the rest of the step is flown with the velocity that it has then. After kMostHits it waits for the next step.
void PhysicsWorld::Fly(Body& body, float seconds) {
    FallAndSpin(body, seconds);
    const Ref<Body> self = body;
    float secondsLeft = seconds;
    for (int hits = 0; hits < kMostHits && IsFlying(self); ++hits) {
        BringUpToDate(); // whoever was told of the last hit may have moved things
        const Vec2 way = body.velocity * secondsLeft;
        const Hit hit = FirstHit(body, way);
        if (!hit.other) return MoveBy(body, way);
        MoveBy(body, way * PartUntilInside(hit.part, way.Length()));
        secondsLeft *= 1 - hit.part;
        PairWithHit(self, hit);
    }
}

// Makes a projectile and what it has just hit a pair, which tells both sides.
void PhysicsWorld::PairWithHit(const Ref<Body>& projectile, const Hit& hit) {
    BringUpToDate();
    // If it left it within this step and has come back, the old pair is still there.
    const bool isOldPair = Has(StateOf(*hit.own).touching, *hit.other);
    if (isOldPair) EndPair(*hit.own, *hit.other);
    const bool areStillThere = IsFlying(projectile) && IsThere(hit.own) && IsThere(hit.other);
    if (areStillThere) BeginPair(*hit.own, *hit.other);
}

// Returns what the projectile meets first on its way, with any of its colliders.
PhysicsWorld::Hit PhysicsWorld::FirstHit(const Body& body, Vec2 way) {
    Hit first;
    for (Collider* collider : StateOf(body).colliders) {
        const Collider::State& state = StateOf(*collider);
        const bool hasChanged = state.mustCheckPairs; // it was put somewhere, has grown or has another layer
        const bool mayMeetSomething = way != Vec2() || hasChanged;
        if (state.isPresent && mayMeetSomething) first = NearerHit(*collider, way, first);
    }
    return first;
}

// Returns what one collider of a projectile meets on its way, or `firstSoFar` when that comes before.
PhysicsWorld::Hit PhysicsWorld::NearerHit(Collider& own, Vec2 way, const Hit& firstSoFar) {
    const float sameMoment = kSameMoment / std::max(way.Length(), kSameMoment);
    Flight flight{own, LeadingCircle(StateOf(own).shape, way), sameMoment, /*first=*/firstSoFar};
    ListObstacles(flight); // in `obstacles_`, and their edges in `faces_`
    // Each of these puts an earlier hit into `flight.first`. Of several at the same moment the one found first counts.
    for (const Obstacle& obstacle : obstacles_) MeetWhole(flight, obstacle);
    for (const Face& face : faces_) MeetFaceAtStart(flight, face);
    for (const Face& face : faces_) MeetFaceAhead(flight, face);
    return flight.first;
}

// Fills `obstacles_` with the colliders that the flight may meet, and `faces_` with their edges near its way.
void PhysicsWorld::ListObstacles(const Flight& flight) {
    const Sweep& sweep = flight.sweep;
    const Box nearWay = Box::Of(sweep.from, sweep.from + sweep.way).Grown(sweep.radius);
    obstacles_.clear();
    faces_.clear();
    BeginSearch();
    AddLongOutlines(flight, nearWay);
    // The search comes upon a collider as a whole, or upon single edges of a long outline.
    Near(nearWay, Layers::TouchedBy(StateOf(flight.own).layer), [&](const Proxy& proxy) {
        AddObstacle(flight, *proxy.collider);
        const bool isAhead = obstacles_[StateOf(*proxy.collider).obstacle].isAhead;
        if (isAhead) AddFaces(proxy, nearWay);
    });
}

// A flight that starts deep inside a long outline is near none of its edges, so a search wouldn't come upon it.
void PhysicsWorld::AddLongOutlines(const Flight& flight, const Box& nearWay) {
    for (Collider* outline : longOnes) {
        const Shape& shape = StateOf(*outline).shape;
        const bool mayHoldStart = shape.kind == Shape::Outside || shape.Bounds().Meets(nearWay);
        if (mayHoldStart) AddObstacle(flight, *outline);
    }
}

// Adds a collider to `obstacles_`, unless this search has come upon it before.
void PhysicsWorld::AddObstacle(const Flight& flight, Collider& other) {
    if (WasFound(other)) return;
    MarkFound(other);
    StateOf(other).obstacle = obstacles_.size(); // so that its edges find it there
    obstacles_.push_back(SeenFromStart(flight, other));
}

// Returns how another collider lies to a flight that begins: around its start, ahead, or neither if they never touch.
PhysicsWorld::Obstacle PhysicsWorld::SeenFromStart(const Flight& flight, Collider& other) {
    Obstacle obstacle{&other};
    if (!MayTouch(flight.own, other)) return obstacle;
    obstacle.isTouched = Has(StateOf(flight.own).touching, other);
    obstacle.holdsStart = StateOf(other).shape.Contains(flight.sweep.from);
    obstacle.isAhead = !obstacle.holdsStart;
    return obstacle;
}

// Adds the edges near the way to `faces_`: those of a listed obstacle, or the one edge that the proxy stands for.
void PhysicsWorld::AddFaces(const Proxy& proxy, const Box& nearWay) {
    const Collider::State& its = StateOf(*proxy.collider);
    const Shape& shape = its.shape;
    const bool isWhole = proxy.edge == Proxy::kWhole;
    const size_t from = isWhole ? 0 : proxy.edge;
    const size_t to = isWhole ? shape.EdgeCount() : proxy.edge + 1;
    for (size_t i = from; i < to; ++i) {
        const Vec2 start = shape.EdgeStart(i), end = shape.EdgeEnd(i);
        if (!Box::Of(start, end).Meets(nearWay)) continue;
        faces_.push_back({its.obstacle, start, end});
        if (shape.kind == Shape::Line) faces_.push_back({its.obstacle, end, start}); // it has two sides
    }
}

// Meets an obstacle inside which the flight starts, or a circle. All others are met face by face.
void PhysicsWorld::MeetWhole(Flight& flight, const Obstacle& obstacle) {
    if (obstacle.isTouched) return; // it isn't met again
    if (obstacle.holdsStart) return KeepIfFirst(flight, *obstacle.collider, 0);
    const bool isCircle = StateOf(*obstacle.collider).shape.kind == Shape::Circle;
    if (obstacle.isAhead && isCircle) MeetCircle(flight, *obstacle.collider);
}

void PhysicsWorld::MeetCircle(Flight& flight, Collider& other) {
    const Shape& circle = StateOf(other).shape;
    const float reach = flight.sweep.radius + circle.radius;
    const bool touchesAtStart = (flight.sweep.from - circle.center).LengthSquared() <= reach * reach;
    if (touchesAtStart) return KeepIfFirst(flight, other, 0);
    Sweep ahead = flight.sweep;
    if (ahead.StopAtCircle(circle.center, circle.radius)) KeepIfFirst(flight, other, ahead.part);
}

// Meets a wall that the shape touches when its flight starts. One that it touched before isn't met again, unless the
// way leads off from all sides that it touches: then another side may still be ahead.
void PhysicsWorld::MeetFaceAtStart(Flight& flight, const Face& face) {
    Obstacle& wall = obstacles_[face.obstacle];
    if (!wall.isAhead || !StartsAtEdge(flight.sweep, face.start, face.end)) return;

    const bool isNew = !wall.isTouched;
    if (isNew) KeepIfFirst(flight, *wall.collider, 0);
    const bool mayComeLater = !isNew && LeadsOff(flight.sweep.way, face.start, face.end);
    if (!mayComeLater) wall.isAhead = false;
}

// Meets a wall later on the way, unless it was met at the start.
void PhysicsWorld::MeetFaceAhead(Flight& flight, const Face& face) const {
    const Obstacle& wall = obstacles_[face.obstacle];
    if (!wall.isAhead) return;
    Sweep ahead = flight.sweep;
    if (ahead.StopAtEdge(face.start, face.end)) KeepIfFirst(flight, *wall.collider, ahead.part);
}

// Makes this the flight's first hit, unless another comes before. `part` says how much of the way lies before the hit.
// At the same moment a trigger comes before the wall that it lies on.
void PhysicsWorld::KeepIfFirst(Flight& flight, Collider& other, float part) {
    if (other.Object().IsDoomed()) return; // it goes before the next picture, and meets nobody any more
    const Hit& first = flight.first;
    const bool isEarlier = !first.other || part <= first.part - flight.sameMoment;
    const bool isAtSameMoment = !isEarlier && part < first.part + flight.sameMoment;
    const bool isTriggerOnWall = isAtSameMoment && IsTrigger(other) && !IsTrigger(*first.other);
    if (isEarlier || isTriggerOnWall) flight.first = {&flight.own, &other, part};
}
