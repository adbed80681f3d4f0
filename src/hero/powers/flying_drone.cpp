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

void FlyingDrone::FlyTo(const Ref<SceneObject>& place) {
    targetTransform = place;
    ResetTimer();
}

// Begins a new flight to the `targetTransform`, and forgets the last one.
void FlyingDrone::ResetTimer() {
    lifeTime = 0;
    lastTarget = targetTransform->Position();
    positionHistory->ClearHistory();
}

// Flies as it was thrown at first, and then steers to its place beside the hero.
void FlyingDrone::Update() {
    lifeTime += Time::Delta();
    SetSteering(lifeTime > kThrown);
    if (!targetTransform) return;
    Follow(targetTransform->Position());
    Whir();
}

// A drone that steers is moved by its agent, and one that was only thrown by the physics.
void FlyingDrone::SetSteering(bool steers) {
    agent->SetEnabled(steers);
    const Ref<Body> body = GetComponent<Body>();
    if (!body) return;
    body->isKinematic = steers;
    if (steers) body->velocity = {};
}

// Lets the agent fly to the target. When the hero has changed rooms, the drone is there at once.
void FlyingDrone::Follow(Vec2 target) {
    const bool hasHeroChangedRooms = (target - lastTarget).Length() > kLeap;
    if (hasHeroChangedRooms) SetPosition(target);
    lastTarget = target;
    agent->SetDestination(target);
}

// Is heard when it changes course, but not all the time.
void FlyingDrone::Whir() {
    moveSoundTimer += Time::Delta();
    const Vec2 move = Position() - positionHistory->GetPosition(kLookBack);
    const bool hasNewCourse = (move.Unit() - previousMoveDirection).Length() > kNewCourse && move.Length() > kMove;
    if (!hasNewCourse) return;
    previousMoveDirection = move.Unit();
    const bool wasPutThere = Vec2(Position()) == lastTarget; // by Follow, because the hero has changed rooms
    if (wasPutThere || moveSoundTimer <= kBetweenWhirs) return;
    moveSoundTimer = 0;
    if (moveEventEmitter) moveEventEmitter->Play();
}
COMPONENT(FlyingDrone)
