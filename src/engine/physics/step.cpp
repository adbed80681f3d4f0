// One step of the physics, from the game's fields to the solver and back.
#include "engine/log.h"
#include "engine/physics/world.h"

namespace {
constexpr int kVelocityRounds = 8, kPositionRounds = 3; // of the solver: more are more exact, and take longer
constexpr float kLightest = 1e-4f;
constexpr float kLeastTurn = 1e-3f; // degrees; less is the solver's rounding

// Tells all fixtures of a body how it slides and bounces, if that has changed.
void PassSurface(const Body& body) {
    auto& state = PhysicsWorld::StateOf(body);
    if (state.friction == body.friction && state.bounce == body.bounce) return;
    state.friction = body.friction;
    state.bounce = body.bounce;
    for (b2Fixture* fixture = state.solved->GetFixtureList(); fixture; fixture = fixture->GetNext()) {
        fixture->SetFriction(body.friction);
        fixture->SetRestitution(body.bounce);
    }
}

// An object counts its angle from 0 to 360, the solver on and on. After a full turn it starts anew like the object.
void DropFullTurns(b2Body& solved, float degreesOfObject) {
    const bool isFullTurnApart = std::abs(solved.GetAngle() / kDegrees - degreesOfObject) > 1;
    if (isFullTurnApart) solved.SetTransform(solved.GetPosition(), degreesOfObject * kDegrees);
}

void StopIfNotANumber(Body& body) {
    const bool isNumber = std::isfinite(body.velocity.x + body.velocity.y + body.angularVelocity);
    if (isNumber) return;
    LogError(body.Object().Path(), ": the velocity of its Body is not a number");
    body.velocity = {};
    body.angularVelocity = 0;
}
}

// Moves all bodies: first the solver those that are solid, then projectiles fly. When all is in place, triggers are
// told who has come to them and who has left.
void PhysicsWorld::Step(float seconds) {
    PassChangesToSolver(seconds);
    world_.Step(seconds, kVelocityRounds, kPositionRounds);
    for (Body* body : bodies_) ReadBack(*body);
    FindNewContacts(); // between solid bodies
    TellContacts();

    FlyAll(seconds);
    BringUpToDate(); // whoever was told of a hit may have moved things
    CheckPairs();    // of a trigger and what touches it
}

// Tells the solver what the game has changed since the last step.
void PhysicsWorld::PassChangesToSolver(float seconds) {
    BringUpToDate();
    // By number, because whoever is told that a pair ends may switch colliders on and off.
    for (size_t i = 0; i < live_.size(); ++i) ApplyWrittenFields(*live_[i]);
    for (Body* body : bodies_) Prepare(*body, seconds);
    BringUpToDate(); // gives new bodies their fixtures, by which they are weighed
    WeighChangedBodies();
}

// Lets the layer, the shape and isTrigger act that the game has written to a collider since the last step.
void PhysicsWorld::ApplyWrittenFields(Collider& collider) {
    Collider::State& state = StateOf(collider);
    const bool hasNewLayer = state.layer != collider.Object().layer;
    const bool hasNewShape = state.stamp != collider.Stamp();
    const bool hasNewKind = state.wasTrigger != collider.isTrigger;
    if (hasNewLayer || hasNewShape || hasNewKind) RebuildLater(collider); // which also remembers the new shape
    if (hasNewLayer) {
        state.layer = collider.Object().layer;
        FilterChanged(collider);
    }
    if (hasNewKind) {
        state.wasTrigger = collider.isTrigger;
        // Two solid ones don't make a pair. A solid one that becomes a trigger begins all of its pairs anew.
        EndPairs(collider, collider.isTrigger ? Partners::All : Partners::SolidOnes);
    }
}

// Hands the solver what the game has written to the body since the last step.
void PhysicsWorld::Prepare(Body& body, float seconds) {
    CreateOrRemoveCounterpart(body);
    if (!StateOf(body).solved) return;
    PassProperties(body);
    PassVelocity(body, seconds);
}

// The solver has a counterpart of each body, except while that is swept or not simulated.
void PhysicsWorld::CreateOrRemoveCounterpart(Body& body) {
    Body::State& state = StateOf(body);
    const bool needsCounterpart = body.isSimulated && !body.isSwept && IsNumber(body.Object().World());
    const bool hasCounterpart = state.solved != nullptr;
    const bool isAsBefore = state.isSwept == body.isSwept && state.isSimulated == body.isSimulated;
    if (isAsBefore && needsCounterpart == hasCounterpart) return;

    state.isSwept = body.isSwept;
    state.isSimulated = body.isSimulated;
    for (Collider* collider : state.colliders) {
        DropFixtures(*collider); // they hang on the old counterpart
        RebuildLater(*collider); // so it gets new ones, if it still needs any
    }
    if (state.solved) world_.DestroyBody(state.solved);
    state.solved = nullptr;
    if (needsCounterpart) CreateCounterpart(body);
}

// The counterpart begins where the body is. Its shapes and its weight are added later in the step.
void PhysicsWorld::CreateCounterpart(Body& body) {
    Body::State& state = StateOf(body);
    b2BodyDef definition;
    definition.type = b2_dynamicBody;
    definition.position = ToBox2D(state.position);
    definition.angle = state.rotation * kDegrees;
    state.solved = world_.CreateBody(&definition);
    state.velocity = {}; // as the solver begins, so that PassVelocity sees that the body's own differs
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
    if (!weighsAsBefore) state.isWeighed = false; // so WeighChangedBodies weighs it anew in this step
    solved.SetType(type);
    solved.SetFixedRotation(body.isUpright);

    PassSurface(body);
    if (solved.GetGravityScale() != body.gravityScale) {
        solved.SetGravityScale(body.gravityScale);
        solved.SetAwake(true); // or it would rest in the air
    }
}

// Tells the solver how fast a body moves and turns, if the game has changed that since the last step.
void PhysicsWorld::PassVelocity(Body& body, float seconds) {
    StopIfNotANumber(body);
    const Body::State& state = StateOf(body);
    const bool isVelocityNew = state.velocity != body.velocity;
    const bool isSpinNew = state.angularVelocity != body.angularVelocity;
    if (state.target)
        BeginMoveTo(body, seconds);
    else if (isVelocityNew)
        state.solved->SetLinearVelocity(ToBox2D(body.velocity));
    if (isSpinNew) state.solved->SetAngularVelocity(body.angularVelocity * kDegrees);
}

// A body that was told to MoveTo somewhere flies there in this one step, straight and with whatever speed it takes.
// After the step, EndMoveTo gives it its own velocity and gravity again.
void PhysicsWorld::BeginMoveTo(Body& body, float seconds) {
    const Body::State& state = StateOf(body);
    const Vec2 speedToTarget = (*state.target - state.position) / seconds;
    state.solved->SetGravityScale(0);
    state.solved->SetLinearVelocity(ToBox2D(speedToTarget));
}

// Weighs bodies that are new, or whose mass or shapes have changed. A torque that has waited for that turns them now.
void PhysicsWorld::WeighChangedBodies() {
    for (Body* body : bodies_) {
        const Body::State& state = StateOf(*body);
        if (!state.solved || state.isWeighed) continue;
        Weigh(*body);
        if (!body->isKinematic) GiveWaitingTorque(*body);
    }
}

// Tells the solver how heavy a body is, and how hard to turn, which follows from its mass and its colliders' shapes.
void PhysicsWorld::Weigh(Body& body) {
    Body::State& state = StateOf(body);
    state.isWeighed = true;
    state.mass = body.mass;
    state.solved->ResetMassData(); // as if all shapes had the same density
    if (body.isKinematic) return;  // nothing pushes it, so it needs no mass

    b2MassData data;
    state.solved->GetMassData(&data);
    const float mass = std::max(body.mass, kLightest);
    const bool hasSolidShape = data.I > 0; // I says how hard it is to turn
    if (hasSolidShape)
        data.I = data.I * mass / data.mass; // twice as heavy is twice as hard to turn
    else
        data.I = mass * kScale * kScale; // like a ring with a radius of one unit
    data.mass = mass;
    state.solved->SetMassData(&data);
}

// Turns a body by the AddTorque that it got before it was weighed.
void PhysicsWorld::GiveWaitingTorque(Body& body) {
    Body::State& state = StateOf(body);
    const float torque = state.waitingTorque;
    state.waitingTorque = 0;
    if (torque == 0 || body.isUpright) return;
    const float spin = torque / InertiaOf(*state.solved); // degrees a second: it acts at once, as a push does
    state.solved->SetAngularVelocity(state.solved->GetAngularVelocity() + spin * kDegrees);
}

// Gives the game the velocity and place that the solver has found for the body.
void PhysicsWorld::ReadBack(Body& body) {
    Body::State& state = StateOf(body);
    if (!state.solved) return;
    if (state.target) EndMoveTo(body); // first, so that the velocity that took it there isn't read
    const b2Body& solved = *state.solved;
    body.velocity = FromBox2D(solved.GetLinearVelocity());
    body.angularVelocity = solved.GetAngularVelocity() / kDegrees;
    state.velocity = body.velocity;
    state.angularVelocity = body.angularVelocity;
    if (solved.IsAwake()) MoveObject(body);
}

// For one step a body was taken to its target, without gravity. Now the solver gets its own velocity and gravity back.
void PhysicsWorld::EndMoveTo(Body& body) {
    Body::State& state = StateOf(body);
    state.target.reset();
    state.solved->SetGravityScale(body.gravityScale);
    state.solved->SetLinearVelocity(ToBox2D(body.velocity));
}

// Puts the body's object where the solver has moved it.
void PhysicsWorld::MoveObject(Body& body) {
    Body::State& state = StateOf(body);
    const Vec2 position = FromBox2D(state.solved->GetPosition());
    const float degrees = state.solved->GetAngle() / kDegrees;
    const bool hasTurned = std::abs(degrees - state.rotation) >= kLeastTurn;
    if (position == state.position && !hasTurned) return;

    SceneObject& object = body.Object();
    object.SetPosition({position, object.Position().z});
    if (hasTurned) object.SetWorldRotation(Rotation(degrees));
    state.position = object.World().position;
    state.rotation = object.World().rotation;
    DropFullTurns(*state.solved, state.rotation);
}

// Finds the solid colliders that touch since this step. Two may touch with several fixtures, but are told once.
void PhysicsWorld::FindNewContacts() {
    oldTouches_.swap(touches_);
    ListTouches();
    newContacts_.clear();
    contactsForA_.clear();
    contactsForB_.clear();
    size_t from = 0;
    while (from < touches_.size()) {
        const SolidPair pair = touches_[from].pair;
        size_t to = from;
        while (to < touches_.size() && touches_[to].pair == pair) ++to; // both lists are in the order of pairs
        const bool touchedBefore = std::ranges::binary_search(oldTouches_, pair, {}, &Touch::pair);
        if (!touchedBefore) AddNewContact(std::span(touches_).subspan(from, to - from));
        from = to;
    }
}

// Fills `touches_` with what touches now, ordered by pairs. The solver's own order may change with a new fixture.
void PhysicsWorld::ListTouches() {
    touches_.clear();
    for (b2Contact* contact = world_.GetContactList(); contact; contact = contact->GetNext()) {
        const bool isTouching = contact->IsTouching() && contact->IsEnabled();
        if (isTouching) touches_.push_back(TouchOf(*contact, touches_.size()));
    }
    // The places keep the touches of a pair in order. std::stable_sort would do so too, but asks for memory.
    std::ranges::sort(touches_, {}, [](const Touch& touch) { return std::pair(touch.pair, touch.place); });
}

// Describes a touch so that the same two colliders always come in the same order.
PhysicsWorld::Touch PhysicsWorld::TouchOf(b2Contact& contact, size_t place) {
    Collider *a = &ColliderOf(contact.GetFixtureA()), *b = &ColliderOf(contact.GetFixtureB());
    const bool isTurned = a->Slot() > b->Slot();
    if (isTurned) std::swap(a, b);
    const SolidPair pair{a->Slot(), b->Slot(), StateOf(*a).lives, StateOf(*b).lives};
    return {pair, place, a, b, &contact, isTurned};
}

// Notes where two colliders touch, to be told after the step. These are all touches of one pair.
void PhysicsWorld::AddNewContact(std::span<const Touch> touches) {
    const size_t firstPoint = contactsForA_.size();
    for (const Touch& touch : touches) {
        b2WorldManifold manifold;
        touch.contact->GetWorldManifold(&manifold);
        Vec2 towardB{manifold.normal.x, manifold.normal.y};
        if (touch.isTurned) towardB = -towardB;
        for (int i = 0; i < touch.contact->GetManifold()->pointCount; ++i) {
            const Vec2 point = FromBox2D(manifold.points[i]);
            contactsForA_.push_back({point, -towardB});
            contactsForB_.push_back({point, towardB});
        }
    }
    const size_t pointCount = contactsForA_.size() - firstPoint;
    if (pointCount > 0) newContacts_.push_back({*touches[0].a, *touches[0].b, firstPoint, pointCount});
}
