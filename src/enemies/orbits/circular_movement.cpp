#include "enemies/orbits/circular_movement.h"

#include "combat/damageable_object_enemy.h"
#include "coop/messages/enemy_messages.h"
#include "coop/torvex_multiplayer.h"
#include "enemies/enemy_time.h"
#include "enemies/orbits/on_circle_keep_distance_between.h"
#include "enemies/parts/dependent_on_objects_enemy_shield.h"
#include "engine/log.h"
#include "engine/time.h"

namespace {
constexpr float kFullTurn = 2 * kPi;
constexpr float kHitPause = 0.5f;                       // seconds
constexpr float kToleratedWay = 1, kToleratedAngle = 2; // units and degrees by which the client may differ
constexpr float kWildest = 100;                         // radians, also a second, that another device may name
constexpr int kFramesBetweenSyncs = 6;                  // meanwhile the client's copy circles on by itself

// Returns true when the client's object is so far from the host's that the player would see it.
bool IsVisiblyOff(const CircularMovement& own, Vec2 hostsPlace, float hostsAngle) {
    const float wayOff = (hostsPlace - own.Position()).Length();
    const float degreesOff = std::remainder(hostsAngle - own.baseAngleRadians, kFullTurn) / kDegrees;
    return wayOff > kToleratedWay || std::abs(degreesOff) > kToleratedAngle;
}
}

void CircularMovement::Start() {
    startMoveSpeed = moveSpeed;
    if (center) InitialPosition();
}

void CircularMovement::InitialPosition() {
    baseAngleRadians = startAngle < 360 ? startAngle * kDegrees : 0;
    Place();
}

void CircularMovement::Place() {
    SetPosition(Vec2(center->Position()) + Vec2{std::cos(baseAngleRadians), std::sin(baseAngleRadians)} * radius);
}

// Moves the object along its circle by one frame. It goes with the enemy around whom it circles.
void CircularMovement::Update() {
    if (!HasLivingCenter()) return Destroy(Object());
    const float step = moveSpeed * EnemyDelta();
    baseAngleRadians = std::fmod(baseAngleRadians + (moveLeft ? -step : step), kFullTurn);
    Place();
    if (isLookAt) LookAtCenter();
    const bool isTimeToSync = Time::Frame() % kFramesBetweenSyncs == 0;
    if (isTimeToSync && TorvexMultiplayer::IsHost() && GetComponent<SyncedObject>())
        CircularMovementSyncMessage::Send(*this);
}

bool CircularMovement::HasLivingCenter() const {
    if (!center) return false;
    const Ref<DamageableObjectEnemy> owner = center->GetComponentInParent<DamageableObjectEnemy>();
    return !owner || !owner->isDead;
}

void CircularMovement::LookAtCenter() {
    const float towardCenter = Vec2(center->Position() - Position()).Angle();
    Object().SetWorldRotation(Rotation(towardCenter + float(lookAngleModification)));
}

// A hit on one generator of a shield stops all of them for a moment, this one, too.
void CircularMovement::OnDamage() {
    if (dontStopOnDamage) return;
    const auto shield = GetComponentInParent<DependentOnObjectsEnemyShield>();
    if (!shield) return;
    for (const Ref<SceneObject>& generator : shield->activeObjectsGeneratingShield) {
        if (!DependentOnObjectsEnemyShield::IsAlive(generator)) continue;
        const Ref<CircularMovement> movement = generator->GetComponent<CircularMovement>();
        if (movement) movement->PauseAfterHit();
    }
}

void CircularMovement::PauseAfterHit() {
    moveSpeed = 0;
    StartLastingRoutine(RestoreMoveSpeed());
}

Routine CircularMovement::RestoreMoveSpeed() {
    co_await Seconds(kHitPause);
    moveSpeed = startMoveSpeed;
}
COMPONENT(CircularMovement)

// The host tells the client where this object is on its circle, and how fast it moves. One that keeps its distance to
// others changes its speed for that, so the client also gets the speed to which it returns.
void CircularMovementSyncMessage::Send(const CircularMovement& movement) {
    const auto spacing = movement.GetComponent<OnCircleKeepDistanceBetween>();
    const float speedInPlace = spacing ? spacing->storedSpeed : 0;
    SendValues(movement.GetComponent<SyncedObject>()->objectID, movement.moveLeft, Vec2(movement.Position()),
               movement.baseAngleRadians, movement.moveSpeed, speedInPlace); // in the order of the message's FIELDS
}

// The client's object circles by itself, and takes the host's angle only when it is visibly off, as it would jump.
void CircularMovementSyncMessage::Process() {
    const Ref<SyncedObject> object = TorvexMultiplayer::GetSyncedObjectFromID(objectID);
    const Ref<CircularMovement> movement = object ? object->GetComponent<CircularMovement>() : nullptr;
    if (!movement) return;
    const auto isSane = [](float number) { return std::abs(number) < kWildest; };
    if (!isSane(baseAngleRadians) || !isSane(moveSpeed) || !isSane(storedSpeed))
        return LogWarning("CircularMovementSyncMessage: dropped, a number is out of range");
    movement->moveLeft = moveLeft;
    movement->moveSpeed = moveSpeed;
    if (const auto spacing = object->GetComponent<OnCircleKeepDistanceBetween>()) spacing->storedSpeed = storedSpeed;

    // Its place follows from the angle, so only that has to be set right.
    if (IsVisiblyOff(*movement, position, baseAngleRadians)) movement->baseAngleRadians = baseAngleRadians;
}
