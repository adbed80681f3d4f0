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

template <class T> void RemoveListed(std::vector<T*>& list, size_t place) {
    list[place] = list.back();
    list.pop_back();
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

void PhysicsWorld::Add(Collider& collider) {
    if (!collider.state_) collider.state_ = std::make_unique<Collider::State>();
    Collider::State& state = *collider.state_;
    if (collider.isTrigger) state.touching.reserve(8); // now, and not one by one in the middle of a fight
    state.isLive = true;
    state.bodyKnown = false;
    state.wasTrigger = collider.isTrigger;
    ++state.lives;
    state.listed = live_.size();
    live_.push_back(&collider);
    WatchMoves(collider.Object());
    Changed(collider);
}

void PhysicsWorld::Remove(Collider& collider) {
    Collider::State& state = StateOf(collider);
    if (!state.isLive) return;
    state.isLive = state.isPresent = false;
    live_.back()->state_->listed = state.listed;
    RemoveListed(live_, state.listed);
    if (std::exchange(state.hasChanged, false)) std::replace(changed_.begin(), changed_.end(), &collider, {});
    if (std::exchange(state.mustLook, false)) std::replace(looking_.begin(), looking_.end(), &collider, {});
    TakeFromTree(collider);
    DropFixtures(collider);
    if (state.post) world_.DestroyBody(std::exchange(state.post, nullptr));
    EndPairs(collider, false);
    if (state.body) std::erase(StateOf(*state.body).colliders, &collider);
    state.body = nullptr;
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
        collider.state_->bodyKnown = false;
        Changed(collider);
    });
}

void PhysicsWorld::Remove(Body& body) {
    Body::State& state = StateOf(body);
    if (!state.isLive) return;
    state.isLive = false;
    bodies_.back()->state_->listed = state.listed;
    RemoveListed(bodies_, state.listed);
    for (Collider* collider : state.colliders) {
        DropFixtures(*collider);
        collider->state_->body = nullptr;
        collider->state_->bodyKnown = false;
        Changed(*collider);
    }
    state.colliders.clear();
    if (state.body) world_.DestroyBody(std::exchange(state.body, nullptr));
    state.massKnown = false;
    state.kick = 0;
    body.velocity = {};
    body.angularVelocity = 0;
}

void PhysicsWorld::Changed(Collider& collider) {
    Collider::State& state = StateOf(collider);
    if (!state.isLive || std::exchange(state.hasChanged, true)) return;
    changed_.push_back(&collider);
}

void PhysicsWorld::FilterChanged(Collider& collider) {
    Collider::State& state = StateOf(collider);
    if (!state.isLive) return;
    Look(collider);
    for (b2Fixture* fixture : state.fixtures) fixture->Refilter();
    if (!state.fixtures.empty()) Wake(*state.fixtures[0]->GetBody(), state.shape.Bounds());
}

void PhysicsWorld::Refresh() {
    TakeMovedObjects(moved_);
    for (SceneObject* object : moved_) {
        object->VisitComponents<Body>([&](Body& body) {
            if (body.state_ && body.state_->isLive) MoveByHand(body);
        });
        object->VisitComponents<Collider>([&](Collider& collider) {
            if (collider.state_) Changed(collider);
        });
    }
    if (changed_.empty()) return;
    changing_.swap(changed_);
    for (Collider* collider : changing_)
        if (collider) Refresh(*collider);
    changing_.clear();
}

void PhysicsWorld::Refresh(Collider& collider) {
    Collider::State& state = StateOf(collider);
    state.hasChanged = false;
    if (!state.bodyKnown || state.parentChanges != parentChanges) FindBody(collider);
    if (!state.isPresent) state.layer = collider.Object().layer;
    state.isPresent = !state.body || state.body->isSimulated;
    state.stamp = collider.Stamp();
    collider.Build(state.shape);
    state.shape.Finish();
    if (state.isPresent)
        PlaceInTree(collider);
    else
        TakeFromTree(collider);
    MakeSolid(collider);
    Look(collider);
}

void PhysicsWorld::FindBody(Collider& collider) {
    Collider::State& state = StateOf(collider);
    state.bodyKnown = true;
    state.parentChanges = parentChanges;
    Body* found = nullptr;
    for (SceneObject* object = &collider.Object(); object && !found; object = object->Parent().Get())
        object->VisitComponents<Body>([&](Body& body) {
            if (body.state_ && body.state_->isLive) found = &body;
        });
    if (found == state.body) return;
    DropFixtures(collider);
    if (state.body) std::erase(StateOf(*state.body).colliders, &collider);
    if (found) StateOf(*found).colliders.push_back(&collider);
    state.body = found;
}

void PhysicsWorld::PlaceInTree(Collider& collider) {
    Collider::State& state = StateOf(collider);
    const bool isSwept = state.body && state.body->isSwept, isByEdges = !isSwept && state.IsLong();
    b2DynamicTree* tree = &trees[size_t(state.layer)];
    const size_t count = isByEdges ? state.shape.EdgeCount() : 1;
    auto boxOf = [&](size_t edge) -> b2AABB {
        Box box = edge == Proxy::kWhole ? state.shape.Bounds()
                                        : Box::Of(state.shape.EdgeStart(edge), state.shape.EdgeEnd(edge));
        return {{box.min.x, box.min.y}, {box.max.x, box.max.y}};
    };
    if (tree == state.tree && count == state.proxies.size()) {
        // Projectiles get a box with room ahead, or all 400 would be sorted in anew in every step.
        Vec2 way = isSwept ? state.body->velocity * 0.02f : Vec2();
        for (const Proxy& proxy : state.proxies) {
            b2AABB box = boxOf(proxy.edge);
            if (!tree->GetFatAABB(proxy.id).Contains(box)) tree->MoveProxy(proxy.id, box, {way.x, way.y});
        }
        return;
    }
    TakeFromTree(collider);
    state.tree = tree;
    state.proxies.resize(count);
    for (size_t i = 0; i < count; ++i) {
        size_t edge = isByEdges ? i : Proxy::kWhole;
        state.proxies[i] = {&collider, edge, tree->CreateProxy(boxOf(edge), &state.proxies[i])};
    }
    if (isByEdges) longOnes.push_back(&collider);
}

void PhysicsWorld::TakeFromTree(Collider& collider) {
    Collider::State& state = StateOf(collider);
    if (!state.tree) return;
    for (const Proxy& proxy : state.proxies) state.tree->DestroyProxy(proxy.id);
    std::erase(longOnes, &collider);
    state.proxies.clear();
    state.tree = nullptr;
}

void PhysicsWorld::MakeSolid(Collider& collider) {
    Collider::State& state = StateOf(collider);
    const Placement& at = (state.body ? state.body->Object() : collider.Object()).World();
    if (!state.isPresent || IsTrigger(collider) || !IsNumber(at)) return DropFixtures(collider);
    float angle = at.rotation * kDegrees;
    b2Body* holder = state.body ? StateOf(*state.body).body : state.post;
    if (state.body && !holder) return; // it gets one in the next step
    if (!state.body) {
        b2Vec2 position = ToBox2D(at.position);
        if (!holder) {
            b2BodyDef definition;
            definition.position = position;
            definition.angle = angle;
            holder = state.post = world_.CreateBody(&definition);
        } else if (holder->GetPosition() != position || holder->GetAngle() != angle) {
            holder->SetTransform(position, angle);
            Wake(*holder, state.shape.Bounds());
        }
    }

    corners_.clear();
    if (state.shape.kind == Shape::Circle) {
        corners_.push_back(Turn(state.shape.center - Vec2(at.position), -angle));
        corners_.push_back({state.shape.radius, 0});
    }
    for (Vec2 point : state.shape.points) corners_.push_back(Turn(point - Vec2(at.position), -angle));
    if (!state.fixtures.empty() && IsSame(corners_, state.fixtureCorners)) return;
    MakeFixtures(collider, *holder, corners_);
    state.fixtureCorners = corners_;
    if (state.body) StateOf(*state.body).massKnown = false;
}

void PhysicsWorld::MakeFixtures(Collider& collider, b2Body& holder, const std::vector<Vec2>& corners) {
    Collider::State& state = StateOf(collider);
    // A new size for the old shape keeps the contacts.
    auto fit = [&](const auto& shape) {
        using Kind = std::decay_t<decltype(shape)>;
        if (state.fixtures.size() == 1 && state.fixtures[0]->GetType() == shape.GetType()) {
            *static_cast<Kind*>(state.fixtures[0]->GetShape()) = shape;
            holder.SetTransform(holder.GetPosition(), holder.GetAngle());
            Wake(holder, state.shape.Bounds());
        } else {
            DropFixtures(collider);
            AddFixture(collider, holder, shape);
        }
    };

    const Shape& shape = state.shape;
    if (shape.kind == Shape::Circle) {
        if (shape.radius < kThinnest) return DropFixtures(collider);
        b2CircleShape circle;
        circle.m_p = ToBox2D(corners[0]);
        circle.m_radius = shape.radius * kScale;
        return fit(circle);
    }
    if (shape.kind == Shape::Area) {
        Vec2 extent = shape.Bounds().max - shape.Bounds().min;
        if (std::abs(shape.SignedArea()) < kThinnest * std::max({extent.x, extent.y, kCrowded}))
            return DropFixtures(collider);
        if (state.body || dynamic_cast<BoxCollider*>(&collider)) return fit(PolygonAround(corners));
    }
    DropFixtures(collider);
    MakeGround(collider, holder, corners);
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
    if (!state.fixtures.empty() && state.body) StateOf(*state.body).massKnown = false;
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

void PhysicsWorld::MoveByHand(Body& body) {
    Body::State& state = StateOf(body);
    const Placement& world = body.Object().World();
    if (state.position == Vec2(world.position) && state.rotation == world.rotation) return;
    state.position = world.position;
    state.rotation = world.rotation;
    if (!state.body) return;
    state.body->SetTransform(ToBox2D(world.position), world.rotation * kDegrees);
    state.body->SetAwake(true);
}
