// One step of the physics, from the game's fields to the solver and back.
#include "engine/log.h"
#include "engine/physics/world.h"

void PhysicsWorld::Step(float seconds) {
    Refresh();
    NoticeWrittenFields();
    for (Body* body : bodies_) Prepare(*body, seconds);
    Refresh();
    for (Body* body : bodies_)
        if (!StateOf(*body).massKnown) SetMass(*body);

    world_.Step(seconds, 8, 3);
    for (Body* body : bodies_) ReadBack(*body);
    FindContacts();
    TellContacts();

    flying_.clear();
    for (Body* body : bodies_)
        if (body->isSwept) flying_.emplace_back(*body);
    for (size_t i = 0; i < flying_.size(); ++i)
        if (Body* body = flying_[i].Get()) Fly(*body, seconds);

    Refresh();
    lookingNow_.swap(looking_);
    for (Collider* collider : lookingNow_)
        if (collider) FindMeetings(*collider);
    lookingNow_.clear();
    TellMeetings();
}

void PhysicsWorld::NoticeWrittenFields() {
    for (size_t i = 0; i < live_.size(); ++i) {
        Collider& collider = *live_[i];
        Collider::State& state = StateOf(collider);
        if (state.layer != collider.Object().layer) {
            state.layer = collider.Object().layer;
            Changed(collider);
            FilterChanged(collider);
        }
        if (state.stamp != collider.Stamp()) Changed(collider);
        if (state.wasTrigger == collider.isTrigger) continue;
        state.wasTrigger = collider.isTrigger;
        Changed(collider);
        EndPairs(collider, !collider.isTrigger);
    }
}

// Gives a body its counterpart in the solver, or takes it away while the body is swept or not simulated.
void PhysicsWorld::ChooseSolver(Body& body) {
    Body::State& state = StateOf(body);
    const bool isSolved = body.isSimulated && !body.isSwept && IsNumber(body.Object().World());
    if (state.isSwept == body.isSwept && state.isSimulated == body.isSimulated && isSolved == (state.body != nullptr))
        return;
    state.isSwept = body.isSwept;
    state.isSimulated = body.isSimulated;
    for (Collider* collider : state.colliders) {
        DropFixtures(*collider);
        Changed(*collider);
    }
    if (state.body) world_.DestroyBody(std::exchange(state.body, nullptr));
    if (!isSolved) return;
    b2BodyDef definition;
    definition.type = b2_dynamicBody;
    definition.position = ToBox2D(state.position);
    definition.angle = state.rotation * kDegrees;
    state.body = world_.CreateBody(&definition);
    state.velocity = {};
    state.angularVelocity = 0;
    state.massKnown = false;
}

void PhysicsWorld::Prepare(Body& body, float seconds) {
    ChooseSolver(body);
    Body::State& state = StateOf(body);
    if (!state.body) return;
    b2Body& solved = *state.body;
    b2BodyType type = body.isKinematic ? b2_kinematicBody : b2_dynamicBody;
    if (solved.GetType() != type) {
        solved.SetType(type);
        state.massKnown = false;
    }
    if (solved.IsFixedRotation() != body.isUpright) {
        solved.SetFixedRotation(body.isUpright);
        state.massKnown = false;
    }
    if (state.mass != body.mass) state.massKnown = false;
    if (state.friction != body.friction || state.bounce != body.bounce) {
        state.friction = body.friction;
        state.bounce = body.bounce;
        for (b2Fixture* fixture = solved.GetFixtureList(); fixture; fixture = fixture->GetNext()) {
            fixture->SetFriction(body.friction);
            fixture->SetRestitution(body.bounce);
        }
    }
    if (solved.GetGravityScale() != body.gravityScale) {
        solved.SetGravityScale(body.gravityScale);
        solved.SetAwake(true);
    }
    if (!std::isfinite(body.velocity.x + body.velocity.y + body.angularVelocity)) {
        LogError(body.Object().Path(), ": the velocity of its Body is not a number");
        body.velocity = {};
        body.angularVelocity = 0;
    }
    if (state.hasTarget) {
        solved.SetGravityScale(0);
        solved.SetLinearVelocity(ToBox2D((state.target - state.position) / seconds));
    } else if (state.velocity != body.velocity) {
        solved.SetLinearVelocity(ToBox2D(body.velocity));
    }
    if (state.angularVelocity != body.angularVelocity) solved.SetAngularVelocity(body.angularVelocity * kDegrees);
}

void PhysicsWorld::SetMass(Body& body) {
    Body::State& state = StateOf(body);
    if (!state.body) return;
    state.massKnown = true;
    state.mass = body.mass;
    state.body->ResetMassData();
    if (body.isKinematic) return;
    b2MassData data;
    state.body->GetMassData(&data);
    float mass = std::max(body.mass, 1e-4f);
    data.I = data.I > 0 ? data.I * mass / data.mass : mass * kScale * kScale; // without a solid shape: as a small ball
    data.mass = mass;
    state.body->SetMassData(&data);
    if (const float kick = std::exchange(state.kick, 0.f); kick != 0 && !body.isUpright)
        state.body->SetAngularVelocity(state.body->GetAngularVelocity() +
                                       kick * kScale * kScale / state.body->GetInertia() * kDegrees);
}

void PhysicsWorld::ReadBack(Body& body) {
    Body::State& state = StateOf(body);
    if (!state.body) return;
    b2Body& solved = *state.body;
    if (std::exchange(state.hasTarget, false)) {
        solved.SetGravityScale(body.gravityScale);
        solved.SetLinearVelocity(ToBox2D(body.velocity));
    }
    state.velocity = body.velocity = FromBox2D(solved.GetLinearVelocity());
    state.angularVelocity = body.angularVelocity = solved.GetAngularVelocity() / kDegrees;
    if (!solved.IsAwake()) return;

    SceneObject& object = body.Object();
    Vec2 position = FromBox2D(solved.GetPosition());
    float turned = solved.GetAngle() / kDegrees - state.rotation;
    if (position == state.position && std::abs(turned) < 1e-3f) return;
    object.SetPosition({position, object.Position().z});
    if (std::abs(turned) >= 1e-3f) object.SetWorldRotation(Rotation(solved.GetAngle() / kDegrees));
    state.position = object.World().position;
    state.rotation = object.World().rotation;
    // The object counts its angle from 0 to 360: after a full turn the solver's starts anew too.
    if (std::abs(solved.GetAngle() / kDegrees - state.rotation) > 1)
        solved.SetTransform(solved.GetPosition(), state.rotation * kDegrees);
}

void PhysicsWorld::FindContacts() {
    oldTouches_.swap(touches_);
    touches_.clear();
    for (b2Contact* contact = world_.GetContactList(); contact; contact = contact->GetNext()) {
        if (!contact->IsTouching() || !contact->IsEnabled()) continue;
        Collider *a = &ColliderOf(contact->GetFixtureA()), *b = &ColliderOf(contact->GetFixtureB());
        bool isTurned = a->Slot() > b->Slot(); // the solver's order may change when a fixture is made anew
        if (isTurned) std::swap(a, b);
        uint64_t pair = uint64_t(a->Slot()) << 32 | b->Slot();
        uint64_t lives = uint64_t(StateOf(*a).lives) << 32 | StateOf(*b).lives;
        touches_.push_back({pair, lives, touches_.size(), a, b, contact, isTurned});
    }
    std::sort(touches_.begin(), touches_.end(), [](const Touch& x, const Touch& y) {
        return x.IsSamePair(y) ? x.place < y.place : x < y; // std::stable_sort asks for memory
    });

    contacts_.clear();
    contactPoints_.clear();
    for (size_t from = 0, to = 0; from < touches_.size(); from = to) {
        const Touch& first = touches_[from];
        while (to < touches_.size() && touches_[to].IsSamePair(first)) ++to;
        if (std::binary_search(oldTouches_.begin(), oldTouches_.end(), first)) continue;
        Meeting meeting{*first.a, *first.b, contactPoints_.size()};
        for (size_t i = from; i < to; ++i) {
            b2WorldManifold manifold;
            touches_[i].contact->GetWorldManifold(&manifold);
            Vec2 normal{manifold.normal.x, manifold.normal.y}; // from a to b
            if (touches_[i].isTurned) normal = -normal;
            for (int point = 0; point < touches_[i].contact->GetManifold()->pointCount; ++point)
                contactPoints_.push_back({FromBox2D(manifold.points[point]), normal});
        }
        meeting.contactCount = contactPoints_.size() - meeting.firstContact;
        for (size_t i = 0; i < meeting.contactCount; ++i) {
            Collision::Contact seenFromA = contactPoints_[meeting.firstContact + i];
            seenFromA.normal = -seenFromA.normal;
            contactPoints_.push_back(seenFromA);
        }
        if (meeting.contactCount > 0) contacts_.push_back(meeting);
    }
}
