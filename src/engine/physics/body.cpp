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

// The solver knows how hard a body is to turn only after it has weighed it.
void Body::AddTorque(float impulse) {
    if (isUpright) return;
    const bool isSolved = state_ && state_->isLive && isSimulated && !isSwept && !isKinematic;
    if (isSolved) {
        // A body that was upright until now has been weighed as one that can't turn.
        const bool isWeighed = state_->isWeighed && state_->solved && !state_->solved->IsFixedRotation();
        if (!isWeighed) {
            state_->kick += impulse; // it gets it in the next step
            return;
        }
    }
    const float inertia = state_ && state_->solved ? InertiaOf(*state_->solved) : 0;
    const float resistance = inertia > 0 ? inertia : mass; // nothing else is known of one that the solver doesn't turn
    angularVelocity += impulse / resistance;
}

void Body::AddImpulse(Vec2 impulse, Vec2 worldPoint) {
    AddImpulse(impulse);
    const Vec2 center = state_ && state_->solved ? FromBox2D(state_->solved->GetWorldCenter()) : Vec2(Position());
    AddTorque((worldPoint - center).Cross(impulse) / kDegrees);
}

void Body::MoveTo(Vec2 position) {
    if (!state_ || !state_->solved) return SetPosition({position, Position().z});
    state_->target = position;
    state_->hasTarget = true;
}

COMPONENT(Body)
