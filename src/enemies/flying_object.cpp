#include "enemies/flying_object.h"

#include "engine/physics/body.h"
#include "engine/physics/flying_agent.h"
#include "engine/time.h"

namespace {
constexpr float kPushTime = 0.25f; // seconds
}

Vec2 HitKnockback::Faded() const {
    const float left = std::max(0.f, 1 - timeSinceWasHit / kPushTime);
    return externalHitVelocity * (left * left * left);
}

void HitKnockback::Add(Vec2 push) {
    externalHitVelocity = Faded() + push;
    timeSinceWasHit = 0;
}

void HitKnockback::FixedUpdate() {
    timeSinceWasHit += Time::FixedDelta();
    if (timeSinceWasHit < kPushTime) SetPosition(Position() + Vec3(Faded() * Time::FixedDelta()));
}

void FlyingObject::Created() {
    agent = GetComponent<FlyingAgent>();
    hitKnockback = Object().AddComponent<HitKnockback>();
}

void FlyingObject::SetFlying(bool flies) {
    SetEnabled(flies);
    if (agent) agent->SetEnabled(flies);
    if (const Ref<Body> body = GetComponent<Body>()) {
        body->isKinematic = flies;
        if (flies) body->velocity = {}; // or it would sink for ever
    }
}
COMPONENT(HitKnockback)
COMPONENT(FlyingObject)
