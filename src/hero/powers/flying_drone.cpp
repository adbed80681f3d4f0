#include "hero/powers/flying_drone.h"

#include "common/position_history.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/physics/body.h"
#include "engine/physics/flying_agent.h"
#include "engine/time.h"

namespace {
constexpr float kThrown = 0.35f;                  // seconds before it steers
constexpr float kLeap = 10;                       // units in a frame: only a change of rooms moves a hero so far
constexpr float kLookBack = 0.2f;                 // seconds over which its course is measured
constexpr float kNewCourse = 0.9f, kMove = 0.15f; // the least change of direction, and of place, that is heard
constexpr float kBetweenWhirs = 0.8f;             // seconds
}

void FlyingDrone::ResetTimer() {
    lifeTime = 0;
    lastTarget = targetTransform->Position();
    positionHistory->ClearHistory();
}

void FlyingDrone::Update() {
    lifeTime += Time::Delta();
    const bool steers = lifeTime > kThrown;
    agent->SetEnabled(steers);
    if (const Ref<Body> body = GetComponent<Body>()) {
        body->isKinematic = steers;
        if (steers) body->velocity = {};
    }
    if (!targetTransform) return;
    const Vec2 target = targetTransform->Position();
    if ((target - std::exchange(lastTarget, target)).Length() > kLeap) SetPosition(target);
    agent->SetDestination(target);
    Whir();
}

void FlyingDrone::Whir() {
    moveSoundTimer += Time::Delta();
    const Vec2 move = Position() - positionHistory->GetPosition(kLookBack);
    if ((move.Unit() - previousMoveDirection).Length() <= kNewCourse || move.Length() <= kMove) return;
    previousMoveDirection = move.Unit();
    if (moveSoundTimer <= kBetweenWhirs || Vec2(Position()) == lastTarget) return;
    moveSoundTimer = 0;
    if (moveEventEmitter) moveEventEmitter->Play();
}
COMPONENT(FlyingDrone)
