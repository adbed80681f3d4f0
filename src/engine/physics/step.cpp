// One step of the physics, from the game's fields to the solver and back.
#include "engine/log.h"
#include "engine/physics/world.h"

namespace {
constexpr int kVelocityRounds = 8, kPositionRounds = 3; // of the solver: more are more exact, and take longer
constexpr float kLightest = 1e-4f;
constexpr float kLeastTurn = 1e-3f; // degrees; less is the solver's rounding
}

// Whoever is told of something on the way may move, change and remove anything. So all is brought up to date before
// each part that relies on it.
void PhysicsWorld::Step(float seconds) {
    BringUpToDate();
    NoticeWrittenFields();
    for (Body* body : bodies_) Prepare(*body, seconds);
    BringUpToDate(); // gives new bodies their fixtures, by which they are weighed
    for (Body* body : bodies_) {
        const Body::State& state = StateOf(*body);
        if (!state.solved || state.isWeighed) continue;
        Weigh(*body);
        if (!body->isKinematic) GiveKick(*body);
    }

    world_.Step(seconds, kVelocityRounds, kPositionRounds);
    for (Body* body : bodies_) ReadBack(*body);
    FindNewContacts();
    TellContacts();

    FlyAll(seconds);
    BringUpToDate();
    CheckPairs();
}

// Finds the colliders whose layer, shape or isTrigger the game has written since the last step.
void PhysicsWorld::NoticeWrittenFields() {
    // By number, because whoever is told that a pair ends may switch colliders on and off.
    for (size_t i = 0; i < live_.size(); ++i) {
        Collider& collider = *live_[i];
        Collider::State& state = StateOf(collider);
        if (state.layer != collider.Object().layer) {
            state.layer = collider.Object().layer;
            Changed(collider);
            FilterChanged(collider);
        }
        if (state.stamp != collider.Stamp()) Changed(collider);
        if (state.wasTrigger != collider.isTrigger) {
            state.wasTrigger = collider.isTrigger;
            Changed(collider);
            EndPairs(collider, collider.isTrigger ? Pairs::All : Pairs::WithSolidOnes);
        }
    }
}

// Hands the solver what the game has written to the body since the last step.
void PhysicsWorld::Prepare(Body& body, float seconds) {
    ChooseSolver(body);
    if (!StateOf(body).solved) return;
    PassProperties(body);
    PassVelocity(body, seconds);
}

// Gives a body its counterpart in the solver, or takes it away while the body is swept or not simulated.
void PhysicsWorld::ChooseSolver(Body& body) {
    Body::State& state = StateOf(body);
    const bool needsSolver = body.isSimulated && !body.isSwept && IsNumber(body.Object().World());
    const bool hasSolver = state.solved != nullptr;
    const bool isAsBefore = state.isSwept == body.isSwept && state.isSimulated == body.isSimulated;
    if (isAsBefore && needsSolver == hasSolver) return;

    state.isSwept = body.isSwept;
    state.isSimulated = body.isSimulated;
    for (Collider* collider : state.colliders) {
        DropFixtures(*collider);
        Changed(*collider);
    }
    if (state.solved) world_.DestroyBody(state.solved);
    state.solved = nullptr;
    if (needsSolver) CreateSolved(body);
}

void PhysicsWorld::CreateSolved(Body& body) {
    Body::State& state = StateOf(body);
    b2BodyDef definition;
    definition.type = b2_dynamicBody;
    definition.position = ToBox2D(state.position);
    definition.angle = state.rotation * kDegrees;
    state.solved = world_.CreateBody(&definition);
    state.velocity = {};
    state.angularVelocity = 0;
    state.isWeighed = false;
}

// Passes on all that the game may set on a body but its velocity.
void PhysicsWorld::PassProperties(Body& body) {
    Body::State& state = StateOf(body);
    b2Body& solved = *state.solved;
    const b2BodyType type = body.isKinematic ? b2_kinematicBody : b2_dynamicBody;
    const bool weighsAsBefore =
        solved.GetType() == type && solved.IsFixedRotation() == body.isUpright && state.mass == body.mass;
    if (!weighsAsBefore) state.isWeighed = false;
    solved.SetType(type);
    solved.SetFixedRotation(body.isUpright);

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
}

// A body that was told to MoveTo somewhere flies there in this one step, and ReadBack gives it its velocity again.
void PhysicsWorld::PassVelocity(Body& body, float seconds) {
    const Body::State& state = StateOf(body);
    if (!std::isfinite(body.velocity.x + body.velocity.y + body.angularVelocity)) {
        LogError(body.Object().Path(), ": the velocity of its Body is not a number");
        body.velocity = {};
        body.angularVelocity = 0;
    }
    if (state.hasTarget) {
        state.solved->SetGravityScale(0);
        state.solved->SetLinearVelocity(ToBox2D((state.target - state.position) / seconds));
    } else if (state.velocity != body.velocity) {
        state.solved->SetLinearVelocity(ToBox2D(body.velocity));
    }
    const bool isSpinNew = state.angularVelocity != body.angularVelocity;
    if (isSpinNew) state.solved->SetAngularVelocity(body.angularVelocity * kDegrees);
}

// Tells the solver how heavy a body is. How hard it is to turn follows from that and from the shapes of its colliders.
void PhysicsWorld::Weigh(Body& body) {
    Body::State& state = StateOf(body);
    state.isWeighed = true;
    state.mass = body.mass;
    state.solved->ResetMassData();
    if (body.isKinematic) return; // nothing pushes it
    b2MassData data;
    state.solved->GetMassData(&data);
    const float mass = std::max(body.mass, kLightest);
    const bool hasSolidShape = data.I > 0;
    data.I = hasSolidShape ? data.I * mass / data.mass : mass * kScale * kScale; // else as a small ball
    data.mass = mass;
    state.solved->SetMassData(&data);
}

// Turns a body by the AddTorque that it got before it was weighed.
void PhysicsWorld::GiveKick(Body& body) {
    Body::State& state = StateOf(body);
    const float kick = state.kick;
    state.kick = 0;
    if (kick == 0 || body.isUpright) return;
    const float spin = kick / InertiaOf(*state.solved); // degrees a second
    state.solved->SetAngularVelocity(state.solved->GetAngularVelocity() + spin * kDegrees);
}

// Gives the game the velocity and place that the solver has found for the body.
void PhysicsWorld::ReadBack(Body& body) {
    Body::State& state = StateOf(body);
    if (!state.solved) return;
    b2Body& solved = *state.solved;
    if (state.hasTarget) { // it flew there by a velocity that isn't its own
        state.hasTarget = false;
        solved.SetGravityScale(body.gravityScale);
        solved.SetLinearVelocity(ToBox2D(body.velocity));
    }
    body.velocity = FromBox2D(solved.GetLinearVelocity());
    body.angularVelocity = solved.GetAngularVelocity() / kDegrees;
    state.velocity = body.velocity;
    state.angularVelocity = body.angularVelocity;
    if (solved.IsAwake()) ReadPlace(body);
}

void PhysicsWorld::ReadPlace(Body& body) {
    Body::State& state = StateOf(body);
    b2Body& solved = *state.solved;
    const Vec2 position = FromBox2D(solved.GetPosition());
    const float degrees = solved.GetAngle() / kDegrees;
    const bool hasTurned = std::abs(degrees - state.rotation) >= kLeastTurn;
    if (position == state.position && !hasTurned) return;

    SceneObject& object = body.Object();
    object.SetPosition({position, object.Position().z});
    if (hasTurned) object.SetWorldRotation(Rotation(degrees));
    state.position = object.World().position;
    state.rotation = object.World().rotation;
    // The object counts its angle from 0 to 360: after a full turn the solver's starts anew too.
    const bool isFullTurnApart = std::abs(degrees - state.rotation) > 1;
    if (isFullTurnApart) solved.SetTransform(solved.GetPosition(), state.rotation * kDegrees);
}

// Finds the solid colliders that touch since this step. Two colliders may touch with several fixtures, and are told
// once.
void PhysicsWorld::FindNewContacts() {
    ListTouches();
    newContacts_.clear();
    pointsTowardA_.clear();
    pointsTowardB_.clear();
    for (size_t from = 0, to = 0; from < touches_.size(); from = to) {
        const auto pair = touches_[from].Pair();
        while (to < touches_.size() && touches_[to].Pair() == pair) ++to;
        const bool touchedBefore = std::ranges::binary_search(oldTouches_, pair, {}, &Touch::Pair);
        if (!touchedBefore) AddNewContact(std::span(touches_).subspan(from, to - from));
    }
}

// Lists what touches now, ordered by pairs. The solver's own order may change when a fixture is made anew.
void PhysicsWorld::ListTouches() {
    oldTouches_.swap(touches_);
    touches_.clear();
    for (b2Contact* contact = world_.GetContactList(); contact; contact = contact->GetNext()) {
        if (!contact->IsTouching() || !contact->IsEnabled()) continue;
        Collider *a = &ColliderOf(contact->GetFixtureA()), *b = &ColliderOf(contact->GetFixtureB());
        const bool isTurned = a->Slot() > b->Slot();
        if (isTurned) std::swap(a, b);
        const uint64_t slots = uint64_t(a->Slot()) << 32 | b->Slot();
        const uint64_t lives = uint64_t(StateOf(*a).lives) << 32 | StateOf(*b).lives;
        touches_.push_back({slots, lives, touches_.size(), a, b, contact, isTurned});
    }
    // The places keep the touches of a pair in order. std::stable_sort would do so too, but asks for memory.
    std::ranges::sort(touches_, {}, [](const Touch& touch) { return std::pair(touch.Pair(), touch.place); });
}

// Notes where two colliders touch, to be told after the step. These are all touches of one pair.
void PhysicsWorld::AddNewContact(std::span<const Touch> touches) {
    const size_t firstPoint = pointsTowardA_.size();
    for (const Touch& touch : touches) {
        b2WorldManifold manifold;
        touch.contact->GetWorldManifold(&manifold);
        Vec2 towardB{manifold.normal.x, manifold.normal.y};
        if (touch.isTurned) towardB = -towardB;
        for (int i = 0; i < touch.contact->GetManifold()->pointCount; ++i) {
            const Vec2 point = FromBox2D(manifold.points[i]);
            pointsTowardA_.push_back({point, -towardB});
            pointsTowardB_.push_back({point, towardB});
        }
    }
    const size_t pointCount = pointsTowardA_.size() - firstPoint;
    if (pointCount > 0) newContacts_.push_back({*touches[0].a, *touches[0].b, firstPoint, pointCount});
}
