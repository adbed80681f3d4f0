// Floors that a hero jumps up through, stands on and drops through. Which of them hold it is decided in every step,
// floor by floor.
#include "engine/physics/body.h"
#include "engine/time.h"
#include "hero/movement/hero_movement.h"

namespace {
constexpr float kProbe = 0.3f;                       // below the feet: from there floors are looked for
constexpr float kSides[] = {0, 2, -2};               // of the three probes
constexpr float kFarAbove = 8.3f, kNearAbove = 4.3f; // units
constexpr float kReach = 4.4f;     // units around the middle, as far as the probes and a step at full speed go
constexpr float kUnderfoot = 0.1f; // above the feet: the floor that it stands on is not above
constexpr float kOnLine = 0.03f;   // units
constexpr float kMargin = 0.5f;    // above the floor, for a hero that is lifted onto it
constexpr float kMostLift = 10;    // units a second: a jump that misses by more has missed
constexpr float kLiftAfter = 0.4f; // seconds in the air
constexpr float kOwnJump = 1.5f;   // below the floor: a jump from higher up reached it by itself
constexpr float kPassPause = 0.2f; // seconds in which the hero is held down onto the floor it has passed
constexpr float kPress = 800;      // units a second, each second
constexpr float kBelow = 2.5f;     // units: solid ground so near below a floor means no dropping

// Returns true when no rock hangs between a probe and the floor above it.
bool IsFree(Vec2 probe, float floorHeight) {
    const RayHit rock = Physics::Ray(probe, {0, 1}, kFarAbove, kWalls);
    return !rock || rock.point.y >= floorHeight - 0.01f;
}
}

void HeroMovement::CheckGround() {
    Vec2& velocity = thisRigidbody->velocity;
    const float feet = groundCheckPoints.at(0)->Position().y;
    PassFloorsAbove();
    if (!isOnGround) LiftOntoFloor();

    oneWayPassingParticleCooldown -= Time::FixedDelta();
    if (oneWayPassingParticleCooldown > 0 && velocity.y < 35 * oneWayPassingParticleCooldown + 1 &&
        feet > lastOneWayPassingHeight)
        velocity.y -= kPress * Time::FixedDelta();
    if (oneWayPassingParticleCooldown >= -0.05f && feet < lastOneWayPassingHeight) {
        lastOneWayPassingHeight = kNowhere;
        velocity.y = 0;
        oneWayPassingParticleCooldown = 0;
    }
    if (oneWayPassingHeight != kNowhere && feet > oneWayPassingHeight && timeWasNotOnGround > 0.2f)
        FinishPassingFloor();
    if (std::abs(velocity.y) < kStill) wasOneWayAssistUsed = false;
    if (velocity.y <= kStill || isOnGround) ChooseFloorsToStandOn();
}

// All floors above let the hero through, and so do those that it runs under without quite fitting. Not so the one that
// it stands on: rock that hangs in the way of a dash may press it down a little.
void HeroMovement::PassFloorsAbove() {
    const Vec2 feet = groundCheckPoints.at(0)->Position();
    Ref<Collider> floors[16];
    const int count = Physics::InBox(feet + Vec2(0, kFarAbove / 2), {kReach, kFarAbove}, oneWayMask, floors);
    for (const Ref<Collider>& floor : std::span(floors, size_t(count)))
        if (floor->Bounds().Max().y > feet.y + kUnderfoot && !(isOnGround && floor == standsOn))
            thisCollider->Ignore(floor);
}

// A jump that nearly reaches a floor is helped, once.
void HeroMovement::LiftOntoFloor() {
    if (wasOneWayAssistUsed) return;
    Vec2& velocity = thisRigidbody->velocity;
    const bool mayLift =
        velocity.y > 1 && timeWasNotOnGround > kLiftAfter / bulletTimeModifier && !stopAtOneWayPlatform;
    int found = 0;
    for (size_t i = 0; i < groundCheckPoints.size(); ++i) {
        const Vec2 point = groundCheckPoints[i]->Position();
        const Vec2 from = point + Vec2(kSides[i], -kProbe);
        RayHit hits[10];
        const int count = Physics::RayAll(from, {0, 1}, kFarAbove, oneWayMask, hits);
        if (count == 0 || ++found < 2) continue; // a floor that only one probe finds is beside the hero
        for (const RayHit& hit : std::span(hits, size_t(count))) {
            const float needed = SpeedToRise(hit.point.y - point.y + kMargin);
            if (mayLift && needed > velocity.y && needed < velocity.y + kMostLift && IsFree(from, hits[0].point.y)) {
                velocity.y = needed + 0.2f;
                wasOneWayAssistUsed = true;
            }
            if (velocity.y >= 0) oneWayPassingHeight = hit.point.y;
            if (wasOneWayAssistUsed) return;
        }
    }
}

int HeroMovement::CountFloorsAbove(float length, float& height) const {
    int count = 0;
    for (size_t i = 0; i < groundCheckPoints.size(); ++i) {
        const Vec2 from = Vec2(groundCheckPoints[i]->Position()) + Vec2(kSides[i], -kProbe);
        const RayHit hit = Physics::Ray(from, {0, 1}, length, oneWayMask);
        if (hit && count++ == 0) height = hit.point.y;
    }
    return count;
}

// Whoever came up through a floor is set down on it, and has used one jump.
void HeroMovement::FinishPassingFloor() {
    float height = 0;
    if (CountFloorsAbove(kNearAbove, height) >= 2 && lastUserJumpHeight < oneWayPassingHeight - kOwnJump) {
        wasOneWayAssistUsed = false;
        jumpCountNow = 1;
        if (oneWayPassingParticleCooldown < 0) {
            ShowEffect(fxPlayerLand, {Position().x, height + 1}, fxLandPoolIdx);
            oneWayPassingParticleCooldown = kPassPause;
        }
    }
    lastOneWayPassingHeight = oneWayPassingHeight;
    oneWayPassingHeight = kNowhere;
}

void HeroMovement::ChooseFloorsToStandOn() {
    isOnOneWayCollision = false;
    bool isSolidBelow = false;
    for (const Ref<SceneObject>& point : groundCheckPoints) {
        RayHit hits[10];
        // The ray starts a little higher, because a hero who stands on a floor is exactly on its line.
        const int count =
            Physics::RayAll(point->Position() + Vec3(0, kOnLine), {0, -1}, kOnLine + kBelow, oneWayMask | kWalls, hits);
        const std::span all(hits, size_t(count));
        for (const RayHit& hit : all) isSolidBelow |= hit.collider->Object().layer == 0;
        for (const RayHit& hit : all) {
            if (hit.collider->Object().layer == 0) continue;
            if (!isSolidBelow) isOnOneWayCollision = true;
            // A dash falls through floors, but one that runs along a floor stays on it for as long as it is held.
            const bool fallsInDash = isDashing && !isOnGround;
            const bool drops = !isSolidBelow && !isStomping && (oneWayPlatformFallingTime > 0 || fallsInDash);
            thisCollider->Ignore(hit.collider, drops);
        }
    }
}
