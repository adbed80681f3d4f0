// What the physics knows of colliders and bodies: brought up to date whenever one comes, goes, moves or changes.
#include "engine/physics/world.h"

namespace {
constexpr float kGroundFriction = 0.4f;
constexpr float kSameCorner = 0.002f; // what a shape may wander before its fixture is made anew
constexpr float kCrowded = 0.05f;     // corners nearer than this are one: Box2D ends the program over them
constexpr float kThinnest = 0.04f;

bool IsSame(const std::vector<Vec2>& a, const std::vector<Vec2>& b) {
    return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                      [](Vec2 p, Vec2 q) { return (p - q).LengthSquared() < kSameCorner * kSameCorner; });
}

Vec2 Turn(Vec2 v, float radians) {
    float c = std::cos(radians), s = std::sin(radians);
    return {v.x * c - v.y * s, v.x * s + v.y * c};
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

b2AABB BoundsOf(const Proxy& proxy) {
    const Shape& shape = PhysicsWorld::StateOf(*proxy.collider).shape;
    const bool isWhole = proxy.edge == Proxy::kWhole;
    const Box box = isWhole ? shape.Bounds() : Box::Of(shape.EdgeStart(proxy.edge), shape.EdgeEnd(proxy.edge));
    return {{box.min.x, box.min.y}, {box.max.x, box.max.y}};
}

// Fills in the shape's corners as seen from the object that holds it. A circle has its centre there, and then its
// radius in place of a second corner.
void ListCorners(const Shape& shape, const Placement& holder, std::vector<Vec2>& corners) {
    const Vec2 origin = holder.position;
    const float angle = holder.rotation * kDegrees;
    corners.clear();
    if (shape.kind == Shape::Circle) {
        corners.push_back(Turn(shape.center - origin, -angle));
        corners.push_back({shape.radius, 0});
    }
    for (Vec2 point : shape.points) corners.push_back(Turn(point - origin, -angle));
}

// Shapes without an inside stop nothing, and Box2D ends the program over such polygons.
bool IsTooThin(const Shape& shape) {
    if (shape.kind == Shape::Circle) return shape.radius < kThinnest;
    if (shape.kind != Shape::Area) return false;
    const Vec2 extent = shape.Bounds().max - shape.Bounds().min;
    return std::abs(shape.SignedArea()) < kThinnest * std::max({extent.x, extent.y, kCrowded});
}

b2CircleShape CircleAround(Vec2 center, float radius) {
    b2CircleShape circle;
    circle.m_p = ToBox2D(center);
    circle.m_radius = radius * kScale;
    return circle;
}

b2PolygonShape PolygonAround(const std::vector<Vec2>& corners) {
    b2Vec2 points[b2_maxPolygonVertices];
    int count = 0;
    if (corners.size() <= b2_maxPolygonVertices) {
        for (Vec2 corner : corners) points[count++] = ToBox2D(corner);
    } else {
        for (int i = 0; i < b2_maxPolygonVertices; ++i) { // the farthest ones in eight directions
            Vec2 direction = Rotation(float(i) * 360 / b2_maxPolygonVertices) * Vec2{1, 0};
            points[count++] = ToBox2D(*std::max_element(
                corners.begin(), corners.end(), [&](Vec2 a, Vec2 b) { return a.Dot(direction) < b.Dot(direction); }));
        }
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

void PhysicsWorld::Add(Collider& collider) {
    if (!collider.state_) collider.state_ = std::make_unique<Collider::State>();
    Collider::State& state = *collider.state_;
    if (collider.isTrigger) state.touching.reserve(8); // now, and not one by one in the middle of a fight
    state.isLive = true;
    state.isBodyKnown = false;
    state.wasTrigger = collider.isTrigger;
    ++state.lives;
    state.listed = live_.size();
    live_.push_back(&collider);
    WatchMoves(collider.Object());
    Changed(collider);
}

// A collider was switched off or destroyed. Those that touched it are told only when no query finds it any more.
void PhysicsWorld::Remove(Collider& collider) {
    Collider::State& state = StateOf(collider);
    if (!state.isLive) return;
    state.isLive = state.isPresent = false;
    Unlist(live_, collider);
    if (state.hasChanged) std::ranges::replace(changed_, &collider, nullptr);
    if (state.checksPairs) std::ranges::replace(toCheck_, &collider, nullptr);
    state.hasChanged = state.checksPairs = false;
    TakeFromTree(collider);
    DropFixtures(collider);
    if (state.post) world_.DestroyBody(state.post);
    state.post = nullptr;
    EndPairs(collider, Pairs::All);
    LeaveBody(collider);
}

void PhysicsWorld::Add(Body& body) {
    if (!body.state_) body.state_ = std::make_unique<Body::State>();
    Body::State& state = *body.state_;
    state.isLive = true;
    state.listed = bodies_.size();
    bodies_.push_back(&body);
    const Placement& world = body.Object().World();
    state.position = world.position;
    state.rotation = world.rotation;
    state.isSwept = body.isSwept;
    state.isSimulated = body.isSimulated;
    state.hasTarget = false;
    WatchMoves(body.Object());
    // Colliders that are live already have taken another body, or none.
    body.Object().VisitBelow<Collider>([&](Collider& collider) {
        if (!collider.state_ || !collider.state_->isLive) return;
        collider.state_->isBodyKnown = false;
        Changed(collider);
    });
}

void PhysicsWorld::Remove(Body& body) {
    Body::State& state = StateOf(body);
    if (!state.isLive) return;
    state.isLive = false;
    Unlist(bodies_, body);
    for (Collider* collider : state.colliders) {
        DropFixtures(*collider);
        collider->state_->body = nullptr;
        collider->state_->isBodyKnown = false;
        Changed(*collider);
    }
    state.colliders.clear();
    if (state.solved) world_.DestroyBody(state.solved);
    state.solved = nullptr;
    state.isWeighed = false;
    state.kick = 0;
    body.velocity = {};
    body.angularVelocity = 0;
}

void PhysicsWorld::Changed(Collider& collider) {
    Collider::State& state = StateOf(collider);
    if (!state.isLive || state.hasChanged) return;
    state.hasChanged = true;
    changed_.push_back(&collider);
}

// What the collider may touch has changed: its layer, or whom it ignores.
void PhysicsWorld::FilterChanged(Collider& collider) {
    Collider::State& state = StateOf(collider);
    if (!state.isLive) return;
    CheckPairsLater(collider);
    for (b2Fixture* fixture : state.fixtures) fixture->Refilter();
    if (!state.fixtures.empty()) Wake(*state.fixtures[0]->GetBody(), state.shape.Bounds());
}

// Follows all that has moved or changed since the last call. Every query and step begins with this.
void PhysicsWorld::BringUpToDate() {
    TakeMovedObjects(moved_);
    for (SceneObject* object : moved_) {
        object->VisitComponents<Body>([](Body& body) {
            if (IsLive(body)) NoticeMove(body);
        });
        object->VisitComponents<Collider>([&](Collider& collider) {
            if (collider.state_) Changed(collider);
        });
    }
    if (changed_.empty()) return;
    rebuilding_.swap(changed_);
    for (Collider* collider : rebuilding_)
        if (collider) Rebuild(*collider); // it is nullptr when it was removed meanwhile
    rebuilding_.clear();
}

// Works out anew all that the physics knows of a collider that has come, moved or changed.
void PhysicsWorld::Rebuild(Collider& collider) {
    Collider::State& state = StateOf(collider);
    state.hasChanged = false;
    if (state.MustFindBody()) JoinBody(collider);
    if (!state.isPresent) state.layer = collider.Object().layer; // later ones count from the next step
    state.isPresent = !state.body || state.body->isSimulated;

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

// Hands the collider to the body that moves it now. Fixtures belong to a body, so a new one needs others.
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
    const bool isInTree = state.tree == &tree && state.proxies.size() == count;
    if (isInTree) {
        MoveInTree(collider);
    } else {
        TakeFromTree(collider);
        AddToTree(collider, tree, isByEdges);
    }
}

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
    if (isByEdges) longOnes.push_back(&collider);
}

// The collider has the same proxies as before, somewhere else.
void PhysicsWorld::MoveInTree(Collider& collider) {
    const Collider::State& state = StateOf(collider);
    const bool isSwept = state.body && state.body->isSwept;
    // Projectiles get a box with room ahead, or all 400 would be sorted in anew in every step.
    const Vec2 ahead = isSwept ? state.body->velocity * 0.02f : Vec2();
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

// Brings the solver's picture of a collider up to date: its fixtures, which are what stops others. Triggers have none.
void PhysicsWorld::UpdateFixtures(Collider& collider) {
    Collider::State& state = StateOf(collider);
    const Placement& at = (state.body ? state.body->Object() : collider.Object()).World();
    const bool isSolid = state.isPresent && !IsTrigger(collider) && IsNumber(at);
    if (!isSolid) return DropFixtures(collider);

    if (!state.body) PlacePost(collider);
    b2Body* holder = state.body ? StateOf(*state.body).solved : state.post;
    if (!holder) return; // a new body comes to the solver in the next step

    ListCorners(state.shape, at, corners_);
    const bool isUnchanged = !state.fixtures.empty() && IsSame(corners_, state.fixtureCorners);
    if (isUnchanged) return;
    MakeFixtures(collider, *holder, corners_);
    state.fixtureCorners = corners_;
    if (state.body) StateOf(*state.body).isWeighed = false;
}

// In the solver, a solid collider without a body hangs on a post, which stands where the collider's object is.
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
    Wake(*state.post, state.shape.Bounds());
}

// Makes what stops others out of a collider's shape. The corners are as ListCorners gives them.
void PhysicsWorld::MakeFixtures(Collider& collider, b2Body& holder, const std::vector<Vec2>& corners) {
    const Collider::State& state = StateOf(collider);
    const Shape& shape = state.shape;
    if (IsTooThin(shape)) return DropFixtures(collider);
    if (shape.kind == Shape::Circle) return MakeOneFixture(collider, holder, CircleAround(corners[0], shape.radius));
    const bool isGround = shape.kind != Shape::Area || (!state.body && !dynamic_cast<BoxCollider*>(&collider));
    if (!isGround) return MakeOneFixture(collider, holder, PolygonAround(corners));
    DropFixtures(collider);
    MakeGround(collider, holder, corners);
}

// Gives a collider this shape as its only fixture. A fixture of the same kind only gets the new shape, and so keeps its
// contacts.
template <class Kind> void PhysicsWorld::MakeOneFixture(Collider& collider, b2Body& holder, const Kind& shape) {
    const Collider::State& state = StateOf(collider);
    const bool hasSameKind = state.fixtures.size() == 1 && state.fixtures[0]->GetType() == shape.GetType();
    if (!hasSameKind) {
        DropFixtures(collider);
        AddFixture(collider, holder, shape);
        return;
    }
    *static_cast<Kind*>(state.fixtures[0]->GetShape()) = shape;
    holder.SetTransform(holder.GetPosition(), holder.GetAngle()); // or the solver would keep to the old size
    Wake(holder, state.shape.Bounds());
}

// Ground is a chain: on anything else figures stumble over the joints.
void PhysicsWorld::MakeGround(Collider& collider, b2Body& holder, const std::vector<Vec2>& corners) {
    std::vector<b2Vec2> chain;
    for (Vec2 corner : corners)
        if (chain.empty() || (ToBox2D(corner) - chain.back()).Length() > kCrowded * kScale)
            chain.push_back(ToBox2D(corner));
    if (StateOf(collider).shape.kind != Shape::Line) {
        while (chain.size() > 1 && (chain.front() - chain.back()).Length() <= kCrowded * kScale) chain.pop_back();
        if (chain.size() < 3) return;
        b2ChainShape loop;
        loop.CreateLoop(chain.data(), int(chain.size()));
        return AddFixture(collider, holder, loop);
    }
    if (chain.size() < 2) return;
    for (int side = 0; side < 2; ++side) { // each is solid from one side
        b2ChainShape line;
        size_t last = chain.size() - 1;
        line.CreateChain(chain.data(), int(chain.size()), 2 * chain[0] - chain[1], 2 * chain[last] - chain[last - 1]);
        AddFixture(collider, holder, line);
        std::reverse(chain.begin(), chain.end());
    }
}

void PhysicsWorld::AddFixture(Collider& collider, b2Body& holder, const b2Shape& shape) {
    Collider::State& state = StateOf(collider);
    b2FixtureDef definition;
    definition.shape = &shape;
    definition.density = 1;
    definition.friction = state.body ? state.body->friction : kGroundFriction;
    definition.restitution = state.body ? state.body->bounce : 0;
    definition.restitutionThreshold = kScale;
    definition.userData.pointer = reinterpret_cast<uintptr_t>(&collider);
    state.fixtures.push_back(holder.CreateFixture(&definition));
}

void PhysicsWorld::DropFixtures(Collider& collider) {
    Collider::State& state = StateOf(collider);
    for (b2Fixture* fixture : state.fixtures) fixture->GetBody()->DestroyFixture(fixture);
    if (!state.fixtures.empty() && state.body) StateOf(*state.body).isWeighed = false;
    state.fixtures.clear();
}

// Bodies asleep don't notice that the ground went away, came or lets them through.
void PhysicsWorld::Wake(b2Body& holder, const Box& near) {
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
