#include "engine/physics/body.h"

#include "engine/physics/world.h"

namespace {
bool IsTurnedBySolver(const Body& body) {
    return PhysicsWorld::IsLive(body) && body.isSimulated && !body.isSwept && !body.isKinematic;
}

// For a body that the solver turns. It finds out in a step how hard that is, and not at all while the body is upright.
bool IsInertiaKnown(const Body& body) {
    const auto& state = PhysicsWorld::StateOf(body);
    return state.isWeighed && state.solved && !state.solved->IsFixedRotation();
}

float ResistanceToTurning(const Body& body) {
    const b2Body* solved = PhysicsWorld::IsLive(body) ? PhysicsWorld::StateOf(body).solved : nullptr;
    const float inertia = solved ? InertiaOf(*solved) : 0;
    return inertia > 0 ? inertia : body.mass; // nothing else is known of one that the solver doesn't turn
}
}

Body::Body() = default;
Body::~Body() = default;

void Body::GoLive() {
    if (PhysicsWorld::current) PhysicsWorld::current->Add(*this);
}

void Body::GoDark() {
    if (PhysicsWorld::current && state_) PhysicsWorld::current->Remove(*this);
}

// Makes the body spin. A new one only does so from the next step on, when it is known how hard it is to turn.
void Body::AddTorque(float impulse) {
    if (isUpright) return;
    if (IsTurnedBySolver(*this) && !IsInertiaKnown(*this))
        state_->waitingTorque += impulse;
    else
        angularVelocity += impulse / ResistanceToTurning(*this);
}

// Pushes the body at this point. Beside its centre that turns it, too.
void Body::AddImpulse(Vec2 impulse, Vec2 worldPoint) {
    AddImpulse(impulse);
    const bool isMovedBySolver = state_ && state_->solved; // which knows where its weight is
    const Vec2 center = isMovedBySolver ? FromBox2D(state_->solved->GetWorldCenter()) : Vec2(Position());
    const float turningImpulse = (worldPoint - center).Cross(impulse);
    AddTorque(turningImpulse / kDegrees); // a body's spin counts in degrees
}

// The next step takes the body there, as far as nothing solid is in its way.
void Body::MoveTo(Vec2 position) {
    const bool isMovedBySolver = state_ && state_->solved;
    if (isMovedBySolver)
        state_->target = position;
    else
        SetPosition({position, Position().z}); // at once, because nothing would stop it on the way
}

COMPONENT(Body)
