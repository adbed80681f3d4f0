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
bool IsWayFree(Vec2 probe, float floorHeight) {
    const RayHit rock = Physics::Ray(probe, {0, 1}, kFarAbove, kWalls);
    return !rock || rock.point.y >= floorHeight - 0.01f;
}

bool IsRock(const RayHit& hit) {
    return hit.collider->Object().layer == 0;
}
}

// All that floors do to the hero in a fixed step.
void HeroMovement::CheckGround() {
    PassFloorsAbove();
    if (!isOnGround) LiftOntoFloor();
    PressOntoPassedFloor();
    const bool hasComeThrough = oneWayPassingHeight != kNowhere && Feet().y > oneWayPassingHeight;
    if (hasComeThrough && timeWasNotOnGround > 0.2f) FinishPassingFloor();

    const float rising = thisRigidbody->velocity.y;
    if (std::abs(rising) < kStill) wasOneWayAssistUsed = false;
    if (rising <= kStill || isOnGround) ChooseFloorsToStandOn();
}

// All floors above let the hero through, and so do those that it runs under without quite fitting. Not so the one that
// it stands on: rock that hangs in the way of a dash may press it down a little.
void HeroMovement::PassFloorsAbove() {
    Ref<Collider> floors[16];
    const Vec2 feet = Feet();
    const int count = Physics::InBox(feet + Vec2(0, kFarAbove / 2), {kReach, kFarAbove}, oneWayMask, floors);
    for (const Ref<Collider>& floor : std::span(floors, size_t(count))) {
        const bool isAboveFeet = floor->Bounds().Max().y > feet.y + kUnderfoot;
        const bool standsOnIt = isOnGround && floor == standsOn;
        if (isAboveFeet && !standsOnIt) thisCollider->Ignore(floor);
    }
}

// A jump that nearly reaches a floor is helped, once. Also notes the floor that it passes.
void HeroMovement::LiftOntoFloor() {
    if (wasOneWayAssistUsed) return;
    float& rising = thisRigidbody->velocity.y;
    const bool isLateInJump = rising > 1 && timeWasNotOnGround > kLiftAfter / bulletTimeModifier;
    const bool mayLift = isLateInJump && !stopAtOneWayPlatform;
    int probesBelowFloors = 0;
    for (size_t i = 0; i < groundCheckPoints.size(); ++i) {
        const Vec2 foot = groundCheckPoints[i]->Position(), probe = foot + Vec2(kSides[i], -kProbe);
        RayHit floors[10];
        const int count = Physics::RayAll(probe, {0, 1}, kFarAbove, oneWayMask, floors);
        if (count == 0) continue;
        ++probesBelowFloors;
        if (probesBelowFloors < 2) continue; // a floor that only one probe finds is beside the hero
        for (const RayHit& floor : std::span(floors, size_t(count))) {
            const float needed = SpeedToRise(floor.point.y - foot.y + kMargin);
            const bool nearlyReachesIt = needed > rising && needed < rising + kMostLift;
            if (mayLift && nearlyReachesIt && IsWayFree(probe, floors[0].point.y)) {
                rising = needed + 0.2f;
                wasOneWayAssistUsed = true;
            }
            if (rising >= 0) oneWayPassingHeight = floor.point.y;
            if (wasOneWayAssistUsed) return;
        }
    }
}

// Holds a hero down for a moment who has just come up through a floor, unless he jumps on.
void HeroMovement::PressOntoPassedFloor() {
    oneWayPassingParticleCooldown -= Time::FixedDelta();
    float& rising = thisRigidbody->velocity.y;
    const float height = Feet().y;
    const bool isAboveFloor = height > lastOneWayPassingHeight, isBackOnFloor = height < lastOneWayPassingHeight;
    const bool jumpsOn = rising >= 35 * oneWayPassingParticleCooldown + 1;
    if (oneWayPassingParticleCooldown > 0 && isAboveFloor && !jumpsOn) rising -= kPress * Time::FixedDelta();
    if (oneWayPassingParticleCooldown >= -0.05f && isBackOnFloor) {
        lastOneWayPassingHeight = kNowhere;
        rising = 0;
        oneWayPassingParticleCooldown = 0;
    }
}

// Whoever came up through a floor is set down on it, and has used one jump.
void HeroMovement::FinishPassingFloor() {
    const float floorHeight = FindFloorNearFeet();
    const bool jumpedByHimself = lastUserJumpHeight >= oneWayPassingHeight - kOwnJump;
    if (floorHeight != kNowhere && !jumpedByHimself) {
        wasOneWayAssistUsed = false;
        jumpCountNow = 1;
        if (oneWayPassingParticleCooldown < 0) {
            ShowEffect(fxPlayerLand, {Position().x, floorHeight + 1}, fxLandPoolIdx);
            oneWayPassingParticleCooldown = kPassPause;
        }
    }
    lastOneWayPassingHeight = oneWayPassingHeight;
    oneWayPassingHeight = kNowhere;
}

// Returns the height of the first floor from just below the feet up, or kNowhere. One that only one of the three probes
// finds is beside the hero.
float HeroMovement::FindFloorNearFeet() const {
    float height = kNowhere;
    int found = 0;
    for (size_t i = 0; i < groundCheckPoints.size(); ++i) {
        const Vec2 probe = Vec2(groundCheckPoints[i]->Position()) + Vec2(kSides[i], -kProbe);
        const RayHit floor = Physics::Ray(probe, {0, 1}, kNearAbove, oneWayMask);
        if (!floor) continue;
        ++found;
        if (found == 1) height = floor.point.y;
    }
    return found >= 2 ? height : kNowhere;
}

// Decides for each floor below whether it holds the hero or lets him drop.
void HeroMovement::ChooseFloorsToStandOn() {
    isOnOneWayCollision = false;
    // A dash falls through floors, but one that runs along a floor stays on it for as long as it is held.
    const bool fallsInDash = isDashing && !isOnGround;
    const bool wantsDown = !isStomping && (oneWayPlatformFallingTime > 0 || fallsInDash);
    bool isRockBelow = false; // below this foot, or one of those before
    for (const Ref<SceneObject>& foot : groundCheckPoints) {
        RayHit hits[10];
        // The ray starts a little higher, because a hero who stands on a floor is exactly on its line.
        const Vec2 from = foot->Position() + Vec3(0, kOnLine);
        const int count = Physics::RayAll(from, {0, -1}, kOnLine + kBelow, oneWayMask | kWalls, hits);
        const std::span below(hits, size_t(count));
        if (std::ranges::any_of(below, IsRock)) isRockBelow = true;
        for (const RayHit& hit : below) {
            if (IsRock(hit)) continue;
            if (!isRockBelow) isOnOneWayCollision = true;
            thisCollider->Ignore(hit.collider, wantsDown && !isRockBelow);
        }
    }
}
