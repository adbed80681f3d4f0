// What the physics knows of colliders and bodies: brought up to date whenever one comes, goes, moves or changes.
#include "engine/physics/world.h"

namespace {
constexpr float kGroundFriction = 0.4f;
constexpr float kSameCorner = 0.002f; // what a shape may wander before its fixture is made anew
constexpr float kCrowded = 0.05f;     // corners nearer than this are one: Box2D ends the program over them
constexpr float kThinnest = 0.04f;
constexpr float kRoomAhead = 0.02f; // seconds of flight for which a projectile's box gets room

bool IsSame(const std::vector<Vec2>& a, const std::vector<Vec2>& b) {
    return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                      [](Vec2 p, Vec2 q) { return (p - q).LengthSquared() < kSameCorner * kSameCorner; });
}

Vec2 Turn(Vec2 v, float radians) {
    float c = std::cos(radians), s = std::sin(radians);
    return {v.x * c - v.y * s, v.x * s + v.y * c};
}

// Adds a collider or body to the list of live ones, and lets it know its place there.
template <class T> void List(std::vector<T*>& live, T& added) {
    PhysicsWorld::StateOf(added).listed = live.size();
    live.push_back(&added);
}

// Takes a collider or body from the list of live ones. The last one gets its place, so that the others keep theirs.
template <class T> void Unlist(std::vector<T*>& live, const T& gone) {
    const size_t place = PhysicsWorld::StateOf(gone).listed;
    live[place] = live.back();
    PhysicsWorld::StateOf(*live[place]).listed = place;
    live.pop_back();
}

// Returns the live body on the collider's object or on the nearest parent, or nullptr.
Body* FindLiveBody(const Collider& collider) {
    Body* found = nullptr;
    for (SceneObject* object = &collider.Object(); object && !found; object = object->Parent().Get())
        object->VisitComponents<Body>([&](Body& body) {
            if (PhysicsWorld::IsLive(body)) found = &body;
        });
    return found;
}

// Returns the box around what the proxy stands for: a whole collider or one edge of it.
b2AABB BoundsOf(const Proxy& proxy) {
    const Shape& shape = PhysicsWorld::StateOf(*proxy.collider).shape;
    const bool isWhole = proxy.edge == Proxy::kWhole;
    const Box box = isWhole ? shape.Bounds() : Box::Of(shape.EdgeStart(proxy.edge), shape.EdgeEnd(proxy.edge));
    return {{box.min.x, box.min.y}, {box.max.x, box.max.y}};
}

// Fills in the shape's corners as seen from the object that holds it. A circle has only its centre there.
void ListCorners(const Shape& shape, const Placement& holder, std::vector<Vec2>& corners) {
    const float angle = holder.rotation * kDegrees;
    const auto add = [&](Vec2 corner) { corners.push_back(Turn(corner - Vec2(holder.position), -angle)); };
    corners.clear();
    if (shape.kind == Shape::Circle) add(shape.center);
    for (Vec2 corner : shape.points) add(corner);
}

// Shapes without an inside stop nothing, and Box2D ends the program over such polygons.
bool IsTooThin(const Shape& shape) {
    if (shape.kind == Shape::Circle) return shape.radius < kThinnest;
    if (shape.kind != Shape::Area) return false; // its edges alone are solid, however near to each other
    const Vec2 extent = shape.Bounds().max - shape.Bounds().min;
    const float length = std::max({extent.x, extent.y, kCrowded});
    const float areaOfThinnest = kThinnest * length;
    return std::abs(shape.SignedArea()) < areaOfThinnest;
}

// Whatever moves must be a block. Of what doesn't, only boxes are: polygons there are the ground of rooms.
bool IsBlock(const Collider& collider) {
    const auto& state = PhysicsWorld::StateOf(collider);
    const bool isBox = dynamic_cast<const BoxCollider*>(&collider) != nullptr;
    return state.shape.kind == Shape::Area && (state.body || isBox);
}

b2CircleShape CircleAround(Vec2 center, float radius) {
    b2CircleShape circle;
    circle.m_p = ToBox2D(center);
    circle.m_radius = radius * kScale;
    return circle;
}

Vec2 FarthestCorner(const std::vector<Vec2>& corners, Rotation side) {
    const Vec2 direction = side * Vec2{1, 0};
    return *std::ranges::max_element(corners, {}, [&](Vec2 corner) { return corner.Dot(direction); });
}

// Box2D takes eight corners at most. Of a shape with more, the farthest ones in eight directions count.
b2PolygonShape PolygonAround(const std::vector<Vec2>& corners) {
    const bool hasTooMany = corners.size() > b2_maxPolygonVertices;
    const int count = hasTooMany ? b2_maxPolygonVertices : int(corners.size());
    b2Vec2 points[b2_maxPolygonVertices];
    for (int i = 0; i < count; ++i) {
        const Rotation side(float(i) * 360 / b2_maxPolygonVertices);
        points[i] = ToBox2D(hasTooMany ? FarthestCorner(corners, side) : corners[size_t(i)]);
    }
    b2PolygonShape polygon;
    polygon.Set(points, count);
    return polygon;
}
}

std::unique_ptr<PhysicsWorld> PhysicsWorld::current;

PhysicsWorld::PhysicsWorld() : world_({0, -Physics::kGravity * kScale}) {
    world_.SetContactFilter(this);
}

bool PhysicsWorld::IsTrigger(const Collider& collider) {
    const Body* body = StateOf(collider).body;
    return collider.isTrigger || (body && body->isSwept);
}

// The proxy stands for a whole collider or for one edge of it.
bool PhysicsWorld::Touches(const Shape& area, const Proxy& proxy) {
    const Shape& shape = StateOf(*proxy.collider).shape;
    if (proxy.edge == Proxy::kWhole) return Overlap(area, shape);
    return area.TouchesEdge(shape.EdgeStart(proxy.edge), shape.EdgeEnd(proxy.edge));
}

// A collider was switched on. Queries find it from now on, and bodies meet it from the next step.
void PhysicsWorld::Add(Collider& collider) {
    if (!collider.state_) collider.state_ = std::make_unique<Collider::State>();
    Collider::State& state = *collider.state_;
    if (collider.isTrigger) state.touching.reserve(8); // now, and not one by one in the middle of a fight
    state.isLive = true;
    state.isBodyKnown = false; // it may have got another parent while it was off
    state.wasTrigger = collider.isTrigger;
    ++state.lives; // so that what it touches counts as touched anew
    List(live_, collider);
    WatchMoves(collider.Object());
    RebuildLater(collider); // which finds its body, and enters it where queries look
}

// A collider was switched off or destroyed. Those that touched it are told only when no query finds it any more.
void PhysicsWorld::Remove(Collider& collider) {
    Collider::State& state = StateOf(collider);
    if (!state.isLive) return;
    state.isLive = state.isPresent = false;
    Unlist(live_, collider);
    CallOffUpdates(collider);
    TakeFromTree(collider);
    DropFixtures(collider);
    DropPost(collider); // after the fixtures, which hang on it

    EndPairs(collider, Partners::All);
    LeaveBody(collider); // only now, because the body's object is told, too
}

// Takes the collider off the lists of what the next query or step has to do. They skip the empty places that it leaves.
void PhysicsWorld::CallOffUpdates(Collider& collider) {
    Collider::State& state = StateOf(collider);
    if (state.hasChanged) std::ranges::replace(changed_, &collider, nullptr);
    if (state.mustCheckPairs) std::ranges::replace(toCheck_, &collider, nullptr);
    state.hasChanged = state.mustCheckPairs = false;
}

// A body was switched on. It begins where its object is, and moves the colliders on and below that.
void PhysicsWorld::Add(Body& body) {
    if (!body.state_) body.state_ = std::make_unique<Body::State>();
    Body::State& state = *body.state_;
    state.isLive = true;
    List(bodies_, body);
    const Placement& world = body.Object().World();
    state.position = world.position;
    state.rotation = world.rotation;
    state.isSwept = body.isSwept;
    state.isSimulated = body.isSimulated;
    state.target.reset();
    WatchMoves(body.Object());
    // Colliders that were there before it have taken another body, or none. They look for theirs anew.
    body.Object().VisitBelow<Collider>([&](Collider& collider) {
        if (!collider.state_ || !collider.state_->isLive) return;
        collider.state_->isBodyKnown = false;
        RebuildLater(collider);
    });
}

// Takes a body from its colliders. They look for another one above it, on which new fixtures can hang.
void PhysicsWorld::ReleaseColliders(Body& body) {
    Body::State& state = StateOf(body);
    for (Collider* collider : state.colliders) {
        DropFixtures(*collider);
        collider->state_->body = nullptr;
        collider->state_->isBodyKnown = false;
        RebuildLater(*collider);
    }
    state.colliders.clear();
}

// A body was switched off or destroyed. Should it come back, it stands still.
void PhysicsWorld::Remove(Body& body) {
    Body::State& state = StateOf(body);
    if (!state.isLive) return;
    state.isLive = false;
    Unlist(bodies_, body);
    ReleaseColliders(body); // before its counterpart goes, on which their fixtures hang
    if (state.solved) world_.DestroyBody(state.solved);
    state.solved = nullptr;
    state.isWeighed = false;
    state.waitingTorque = 0;
    body.velocity = {};
    body.angularVelocity = 0;
}

// Lets the next query or step work out anew what is known of a collider.
void PhysicsWorld::RebuildLater(Collider& collider) {
    Collider::State& state = StateOf(collider);
    if (!state.isLive || state.hasChanged) return;
    state.hasChanged = true;
    changed_.push_back(&collider);
}

// Called when what the collider may touch has changed: its layer, or whom it ignores.
void PhysicsWorld::FilterChanged(Collider& collider) {
    Collider::State& state = StateOf(collider);
    if (!state.isLive) return;
    CheckPairsLater(collider);
    for (b2Fixture* fixture : state.fixtures) fixture->Refilter();
    if (!state.fixtures.empty()) WakeAround(*state.fixtures[0]->GetBody(), state.shape.Bounds());
}

// Follows all that has moved or changed since the last call. Every query and step begins with this.
void PhysicsWorld::BringUpToDate() {
    NoticeMovedObjects();
    if (changed_.empty()) return;
    rebuilding_.swap(changed_);
    for (Collider* collider : rebuilding_)
        if (collider) Rebuild(*collider); // it is nullptr when it was removed after its change
    rebuilding_.clear();
}

void PhysicsWorld::NoticeMovedObjects() {
    TakeMovedObjects(moved_);
    for (SceneObject* object : moved_) {
        object->VisitComponents<Body>([](Body& body) {
            if (IsLive(body)) NoticeMove(body);
        });
        object->VisitComponents<Collider>([&](Collider& collider) {
            if (collider.state_) RebuildLater(collider);
        });
    }
}

// The game writes a collider's fields without telling the physics, which looks for that once in each step. Whoever
// needs a live collider's shape before then calls this first.
void PhysicsWorld::NoticeWrittenFields(const Collider& live) {
    const Collider::State& state = StateOf(live);
    const bool wereFieldsWritten = state.stamp != live.Stamp();
    if (wereFieldsWritten) RebuildLater(*live_[state.listed]); // the same collider, but not const
}

// Works out anew all that the physics knows of a collider. Its body comes first, because it says whether the collider
// is there at all. Tree and fixtures come last, because they follow the shape.
void PhysicsWorld::Rebuild(Collider& collider) {
    Collider::State& state = StateOf(collider);
    state.hasChanged = false;
    if (state.MustFindBody()) JoinBody(collider);
    const bool wasPresent = state.isPresent;
    state.isPresent = !state.body || state.body->isSimulated;
    // Of one that was there before, the next step takes over a new layer and tells the solver.
    if (!wasPresent) state.layer = collider.Object().layer;

    state.stamp = collider.Stamp();
    collider.Build(state.shape);
    state.shape.Finish();

    if (state.isPresent)
        PlaceInTree(collider);
    else
        TakeFromTree(collider);
    UpdateFixtures(collider);
    CheckPairsLater(collider);
}

// Hands the collider to the body that moves it now, if any. Fixtures belong to a body, so a new one needs others.
void PhysicsWorld::JoinBody(Collider& collider) {
    Collider::State& state = StateOf(collider);
    state.isBodyKnown = true;
    state.parentChangesThen = parentChanges;
    Body* found = FindLiveBody(collider);
    if (found == state.body) return;
    DropFixtures(collider);
    LeaveBody(collider);
    if (found) StateOf(*found).colliders.push_back(&collider);
    state.body = found;
}

void PhysicsWorld::LeaveBody(Collider& collider) {
    Collider::State& state = StateOf(collider);
    if (state.body) std::erase(StateOf(*state.body).colliders, &collider);
    state.body = nullptr;
}

// Lets searches find the collider where it is now. Long outlines are in the tree edge by edge, because the box around a
// whole room is near everything.
void PhysicsWorld::PlaceInTree(Collider& collider) {
    const Collider::State& state = StateOf(collider);
    const bool isSwept = state.body && state.body->isSwept;
    const bool isByEdges = !isSwept && state.IsLong();
    const size_t count = isByEdges ? state.shape.EdgeCount() : 1;
    b2DynamicTree& tree = trees[size_t(state.layer)];
    const bool canKeepProxies = state.tree == &tree && state.proxies.size() == count;
    if (canKeepProxies) {
        MoveInTree(collider);
    } else {
        TakeFromTree(collider);
        AddToTree(collider, tree, isByEdges);
    }
}

// Enters a collider in a tree, where searches find it: as a whole, or edge by edge.
void PhysicsWorld::AddToTree(Collider& collider, b2DynamicTree& tree, bool isByEdges) {
    Collider::State& state = StateOf(collider);
    state.tree = &tree;
    state.proxies.resize(isByEdges ? state.shape.EdgeCount() : 1); // at once: the tree keeps pointers to them
    for (size_t i = 0; i < state.proxies.size(); ++i) {
        Proxy& proxy = state.proxies[i];
        proxy.collider = &collider;
        proxy.edge = isByEdges ? i : Proxy::kWhole;
        proxy.id = tree.CreateProxy(BoundsOf(proxy), &proxy);
    }
    if (isByEdges) longOnes.push_back(&collider); // searches that lie deep inside it are near none of its edges
}

// The collider has the same proxies as before, somewhere else.
void PhysicsWorld::MoveInTree(Collider& collider) {
    const Collider::State& state = StateOf(collider);
    const bool isSwept = state.body && state.body->isSwept;
    // Projectiles get a box with room ahead, or all 400 would be sorted in anew in every step.
    const Vec2 ahead = isSwept ? state.body->velocity * kRoomAhead : Vec2();
    for (const Proxy& proxy : state.proxies) {
        const b2AABB bounds = BoundsOf(proxy);
        const bool hasLeftItsBox = !state.tree->GetFatAABB(proxy.id).Contains(bounds);
        if (hasLeftItsBox) state.tree->MoveProxy(proxy.id, bounds, {ahead.x, ahead.y});
    }
}

void PhysicsWorld::TakeFromTree(Collider& collider) {
    Collider::State& state = StateOf(collider);
    if (!state.tree) return;
    for (const Proxy& proxy : state.proxies) state.tree->DestroyProxy(proxy.id);
    std::erase(longOnes, &collider);
    state.proxies.clear();
    state.tree = nullptr;
}

// Gives a collider the fixtures that fit its shape now: they are what stops others in the solver. Triggers have none.
void PhysicsWorld::UpdateFixtures(Collider& collider) {
    Collider::State& state = StateOf(collider);
    const Placement& place = (state.body ? state.body->Object() : collider.Object()).World();
    const bool isSolid = state.isPresent && !IsTrigger(collider) && IsNumber(place);
    if (!isSolid) return DropFixtures(collider);
    b2Body* holder = FindOrPlaceHolder(collider);
    if (holder) FitFixtures(collider, *holder, place); // else its body comes to the solver in the next step
}

// Makes fixtures anew, unless they still have the collider's shape. `place` is that of the object that moves it.
void PhysicsWorld::FitFixtures(Collider& collider, b2Body& holder, const Placement& place) {
    Collider::State& state = StateOf(collider);
    ListCorners(state.shape, place, corners_);
    const bool hasSameShape =
        IsSame(corners_, state.fixtureCorners) && std::abs(state.shape.radius - state.fixtureRadius) < kSameCorner;
    if (hasSameShape && !state.fixtures.empty()) return;
    MakeFixtures(collider, holder, corners_);
    state.fixtureCorners = corners_;
    state.fixtureRadius = state.shape.radius;
    if (state.body) StateOf(*state.body).isWeighed = false; // other shapes make it harder or easier to turn
}

// Returns what the collider hangs on in the solver: its body's counterpart, which may be missing, or a post of its own,
// which is put where the collider is now.
b2Body* PhysicsWorld::FindOrPlaceHolder(Collider& collider) {
    const Collider::State& state = StateOf(collider);
    if (state.body) return StateOf(*state.body).solved;
    PlacePost(collider);
    return state.post;
}

// A post holds a solid collider without a body in the solver. It stands where the collider's object is.
void PhysicsWorld::PlacePost(Collider& collider) {
    Collider::State& state = StateOf(collider);
    const Placement& at = collider.Object().World();
    const b2Vec2 position = ToBox2D(at.position);
    const float angle = at.rotation * kDegrees;
    if (!state.post) {
        b2BodyDef definition;
        definition.position = position;
        definition.angle = angle;
        state.post = world_.CreateBody(&definition);
        return;
    }
    const bool hasMoved = state.post->GetPosition() != position || state.post->GetAngle() != angle;
    if (!hasMoved) return;
    state.post->SetTransform(position, angle);
    WakeAround(*state.post, state.shape.Bounds());
}

void PhysicsWorld::DropPost(Collider& collider) {
    Collider::State& state = StateOf(collider);
    if (state.post) world_.DestroyBody(state.post);
    state.post = nullptr;
}

// Makes what stops others: a circle, a block, or ground to walk on. `corners` is what ListCorners gives.
void PhysicsWorld::MakeFixtures(Collider& collider, b2Body& holder, const std::vector<Vec2>& corners) {
    const Shape& shape = StateOf(collider).shape;
    if (IsTooThin(shape)) return DropFixtures(collider);
    if (shape.kind == Shape::Circle) return MakeOneFixture(collider, holder, CircleAround(corners[0], shape.radius));
    if (IsBlock(collider)) return MakeOneFixture(collider, holder, PolygonAround(corners));
    DropFixtures(collider);
    MakeGround(collider, holder, corners);
}

// Gives a collider this shape as its only fixture. It keeps one of the same kind, because a new one loses its contacts.
template <class Kind> void PhysicsWorld::MakeOneFixture(Collider& collider, b2Body& holder, const Kind& shape) {
    const Collider::State& state = StateOf(collider);
    const bool canReshape = state.fixtures.size() == 1 && state.fixtures[0]->GetType() == shape.GetType();
    if (!canReshape) {
        DropFixtures(collider);
        AddFixture(collider, holder, shape);
        return;
    }
    Kind& shapeInSolver = *static_cast<Kind*>(state.fixtures[0]->GetShape());
    shapeInSolver = shape;
    // The solver only notices the new size when the holder is placed anew, even at the same place.
    holder.SetTransform(holder.GetPosition(), holder.GetAngle());
    WakeAround(holder, state.shape.Bounds());
}

// Ground is a chain of edges: on anything else figures stumble over the joints.
void PhysicsWorld::MakeGround(Collider& collider, b2Body& holder, const std::vector<Vec2>& corners) {
    std::vector<b2Vec2> chain;
    for (Vec2 corner : corners) {
        const b2Vec2 next = ToBox2D(corner);
        const bool isApart = chain.empty() || (next - chain.back()).Length() > kCrowded * kScale;
        if (isApart) chain.push_back(next);
    }
    const bool isOpen = StateOf(collider).shape.kind == Shape::Line;
    if (isOpen)
        MakeLine(collider, holder, std::move(chain));
    else
        MakeClosedGround(collider, holder, std::move(chain));
}

// Makes ground that runs around an area: its last corner is joined to the first one.
void PhysicsWorld::MakeClosedGround(Collider& collider, b2Body& holder, std::vector<b2Vec2> chain) {
    const auto isEndAtStart = [&] { return (chain.front() - chain.back()).Length() <= kCrowded * kScale; };
    while (chain.size() > 1 && isEndAtStart()) chain.pop_back();
    if (chain.size() < 3) return; // it has no inside
    b2ChainShape loop;
    loop.CreateLoop(chain.data(), int(chain.size()));
    AddFixture(collider, holder, loop);
}

// Box2D's chains are solid from one side only, so a line is made of two that run in opposite directions.
void PhysicsWorld::MakeLine(Collider& collider, b2Body& holder, std::vector<b2Vec2> chain) {
    if (chain.size() < 2) return;
    for (int side = 0; side < 2; ++side) {
        // It also wants to know how the line would go on at both ends.
        const size_t last = chain.size() - 1;
        const b2Vec2 before = 2 * chain[0] - chain[1], after = 2 * chain[last] - chain[last - 1];
        b2ChainShape line;
        line.CreateChain(chain.data(), int(chain.size()), before, after);
        AddFixture(collider, holder, line);
        std::reverse(chain.begin(), chain.end());
    }
}

// Adds a shape to the solver, by which the collider stops others.
void PhysicsWorld::AddFixture(Collider& collider, b2Body& holder, const b2Shape& shape) {
    Collider::State& state = StateOf(collider);
    b2FixtureDef definition;
    definition.shape = &shape;
    definition.density = 1; // Weigh sets the true mass
    definition.friction = state.body ? state.body->friction : kGroundFriction;
    definition.restitution = state.body ? state.body->bounce : 0;
    definition.restitutionThreshold = kScale;
    definition.userData.pointer = reinterpret_cast<uintptr_t>(&collider);
    state.fixtures.push_back(holder.CreateFixture(&definition));
}

// Takes the collider's shapes out of the solver, where it stops nobody any more. Its body is weighed anew without them.
void PhysicsWorld::DropFixtures(Collider& collider) {
    Collider::State& state = StateOf(collider);
    for (b2Fixture* fixture : state.fixtures) fixture->GetBody()->DestroyFixture(fixture);
    if (!state.fixtures.empty() && state.body) StateOf(*state.body).isWeighed = false;
    state.fixtures.clear();
}

// Wakes all that touches the holder or is near it. Bodies asleep don't notice when the ground goes, comes or opens.
void PhysicsWorld::WakeAround(b2Body& holder, const Box& near) {
    for (b2ContactEdge* touched = holder.GetContactList(); touched; touched = touched->next)
        touched->other->SetAwake(true);
    struct Waker : b2QueryCallback {
        bool ReportFixture(b2Fixture* fixture) override {
            fixture->GetBody()->SetAwake(true);
            return true;
        }
    } waker;
    Box wide = near.Grown(0.5f);
    world_.QueryAABB(&waker, {ToBox2D(wide.min), ToBox2D(wide.max)});
}

bool PhysicsWorld::ShouldCollide(b2Fixture* a, b2Fixture* b) {
    return MayTouch(ColliderOf(a), ColliderOf(b));
}

// The game has placed the body's object somewhere: the solver goes on from there.
void PhysicsWorld::NoticeMove(Body& body) {
    Body::State& state = StateOf(body);
    const Placement& world = body.Object().World();
    const bool isKnown = state.position == Vec2(world.position) && state.rotation == world.rotation;
    if (isKnown) return; // the solver itself has moved it there
    state.position = world.position;
    state.rotation = world.rotation;
    if (!state.solved) return;
    state.solved->SetTransform(ToBox2D(world.position), world.rotation * kDegrees);
    state.solved->SetAwake(true);
}
