#include "engine/physics/body.h"

#include "engine/physics/world.h"

Body::Body() = default;
Body::~Body() = default;

void Body::GoLive() {
    if (PhysicsWorld::current) PhysicsWorld::current->Add(*this);
}

void Body::GoDark() {
    if (PhysicsWorld::current && state_) PhysicsWorld::current->Remove(*this);
}

void Body::AddTorque(float impulse) {
    if (isUpright) return;
    const bool isSolved = state_ && state_->isLive && isSimulated && !isSwept && !isKinematic;
    // A body that was upright until now has been weighed as one that can't turn.
    const bool isWeighed = isSolved && state_->massKnown && state_->body && !state_->body->IsFixedRotation();
    if (isSolved && !isWeighed) {
        state_->kick += impulse; // until the solver has weighed it
        return;
    }
    float inertia = state_ && state_->body ? state_->body->GetInertia() / (kScale * kScale) : 0;
    angularVelocity += impulse / (inertia > 0 ? inertia : mass);
}

void Body::AddImpulse(Vec2 impulse, Vec2 worldPoint) {
    AddImpulse(impulse);
    Vec2 center = state_ && state_->body ? FromBox2D(state_->body->GetWorldCenter()) : Vec2(Position());
    AddTorque((worldPoint - center).Cross(impulse) / kDegrees);
}

void Body::MoveTo(Vec2 position) {
    if (!state_ || !state_->body) return SetPosition({position, Position().z});
    state_->target = position;
    state_->hasTarget = true;
}

COMPONENT(Body)
