// Floors that a hero jumps up through, stands on and drops through. Which of them hold it is decided in every step,
// floor by floor.
#include "engine/physics/body.h"
#include "engine/time.h"
#include "hero/movement/hero_movement.h"

namespace {
constexpr float kProbeBelow = 0.3f;                  // the feet: from there floors above are looked for
constexpr float kProbeAside[] = {0, 2, -2};          // of the feet in the middle, on the left and on the right
constexpr float kFarAbove = 8.3f, kNearAbove = 4.3f; // units
constexpr float kReach = 4.4f;        // units around the middle, as far as the probes and a step at full speed go
constexpr float kUnderfoot = 0.1f;    // above the feet: the floor that it stands on is not above
constexpr float kOnLine = 0.03f;      // units
constexpr float kMargin = 0.5f;       // above the floor, for a hero that is lifted onto it
constexpr float kMostLift = 10;       // units a second: a jump that misses by more has missed
constexpr float kSpareSpeed = 0.2f;   // units a second more than a lift needs
constexpr float kLiftAfter = 0.4f;    // seconds in the air
constexpr float kLeastFlight = 0.2f;  // seconds in the air before a floor counts as passed
constexpr float kOwnJump = 1.5f;      // below the floor: a jump from higher up reached it by itself
constexpr float kPassPause = 0.2f;    // seconds in which the hero is held down onto the floor it has passed
constexpr float kPress = 800;         // units a second, each second
constexpr float kJumpsOn = 35;        // units a second for each second left of the press: who rises faster jumps on
constexpr float kLateLanding = 0.05f; // seconds after the pause in which the hero may still touch down
constexpr float kBelow = 2.5f;        // units: solid ground so near below a floor means no dropping

// Returns true when no rock hangs between a probe and the floor above it.
bool IsWayFree(Vec2 probe, float floorHeight) {
    const RayHit rock = Physics::Ray(probe, {0, 1}, kFarAbove, kWalls);
    return !rock || rock.point.y >= floorHeight - 0.01f;
}

bool IsRock(const RayHit& hit) {
    return hit.collider->Object().layer == 0;
}
}

// Called in each fixed step, for one-way floors only. The hero gets up through those above him. Once he no longer
// rises, those below him hold him or let him drop.
void HeroMovement::CheckGround() {
    RiseThroughFloors(); // first, because it changes his speed
    const float riseSpeed = thisRigidbody->velocity.y;
    if (std::abs(riseSpeed) < kStill) wasOneWayAssistUsed = false; // his next rise may be helped again
    const bool isRising = riseSpeed > kStill && !isOnGround;
    if (!isRising) ChooseFloorsToStandOn();
}

// Called when the hero was put somewhere else, where the floors that he was passing don't matter any more.
void HeroMovement::ForgetFloors() {
    if (IsDropping()) oneWayPlatformFallingTime = 0;
    wasOneWayAssistUsed = false;
    stopAtOneWayPlatform = false;
    oneWayPassingHeight = kNowhere;
    lastOneWayPassingHeight = kNowhere;
}

// Lets a hero who jumps come up through floors, and land on the last one that he gets through.
void HeroMovement::RiseThroughFloors() {
    PassFloorsAbove();
    if (!isOnGround) HelpOntoNextFloor(); // which notes the next floor for the last line
    PressOntoPassedFloor();               // the floor before that one
    if (HasPassedNextFloor()) FinishPassingFloor(oneWayPassingHeight);
}

// Returns whether the hero is above the floor that HelpOntoNextFloor has found over his head.
bool HeroMovement::HasPassedNextFloor() const {
    const float nextFloor = oneWayPassingHeight;
    return nextFloor != kNowhere && Feet().y > nextFloor && timeWasNotOnGround > kLeastFlight;
}

// Lets the hero through every floor that reaches above his feet, but not through the one on which he stands: rock that
// hangs in the way of a dash may press him down into that a little.
void HeroMovement::PassFloorsAbove() {
    Ref<Collider> floors[16];
    const Vec2 feet = Feet();
    const int count = Physics::InBox(feet + Vec2(0, kFarAbove / 2), {kReach, kFarAbove}, oneWayMask, floors);
    for (const Ref<Collider>& floor : std::span(floors, size_t(count))) {
        const bool isAboveFeet = floor->Bounds().Max().y > feet.y + kUnderfoot;
        const bool standsOnIt = isOnGround && floor == standsOn;
        if (isAboveFeet && !standsOnIt) thisCollider->Ignore(floor); // until ChooseFloorsToStandOn finds it below
    }
}

// Notes through which floor a rising hero comes up next. If he would only nearly reach it, he is thrown onto it.
void HeroMovement::HelpOntoNextFloor() {
    const bool isFalling = thisRigidbody->velocity.y < 0;
    if (isFalling || wasOneWayAssistUsed) return;
    const FloorAbove next = FindNextFloor();
    if (next.height != kNowhere) oneWayPassingHeight = next.height; // for HasPassedNextFloor
    if (next.isNearlyReached) ThrowOnto(next);
}

// Gives the hero the speed that he lacks for a floor above him, once in a rise.
void HeroMovement::ThrowOnto(const FloorAbove& floor) {
    thisRigidbody->velocity.y = floor.speedOntoIt + kSpareSpeed;
    wasOneWayAssistUsed = true;
}

// Returns a floor that the hero would nearly reach, or else the highest one above his last foot. What is above only one
// of his feet is beside him, and doesn't count.
HeroMovement::FloorAbove HeroMovement::FindNextFloor() const {
    FloorAbove next;
    bool isOtherFootBelowFloor = false;
    for (size_t foot = 0; foot < groundCheckPoints.size() && !next.isNearlyReached; ++foot) {
        RayHit buffer[10];
        const int count = Physics::RayAll(FloorProbe(foot), {0, 1}, kFarAbove, oneWayMask, buffer);
        if (count == 0) continue;
        if (isOtherFootBelowFloor) next = ChooseNextFloor({buffer, size_t(count)}, foot);
        isOtherFootBelowFloor = true;
    }
    return next;
}

// Returns from where floors above one of the feet are looked for.
Vec2 HeroMovement::FloorProbe(size_t foot) const {
    return Vec2(groundCheckPoints[foot]->Position()) + Vec2(kProbeAside[foot], -kProbeBelow);
}

// Returns which of the floors above a foot the hero would nearly reach, or else the highest. They are in order, the
// lowest first, and rock below all of them is in his way.
HeroMovement::FloorAbove HeroMovement::ChooseNextFloor(std::span<const RayHit> floors, size_t foot) const {
    const Vec2 feet = groundCheckPoints[foot]->Position();
    for (const RayHit& floor : floors) {
        const float speedOntoIt = SpeedToRise(floor.point.y - feet.y + kMargin);
        if (!NearlyReaches(speedOntoIt)) continue;
        const bool isRockInWay = !IsWayFree(FloorProbe(foot), floors.front().point.y);
        if (isRockInWay) break;
        return {.height = floor.point.y, .isNearlyReached = true, .speedOntoIt = speedOntoIt};
    }
    return {.height = floors.back().point.y};
}

// Returns true for a hero late in his jump who would get onto a floor if he were a little faster.
bool HeroMovement::NearlyReaches(float speedToFloor) const {
    const float rising = thisRigidbody->velocity.y;
    const bool isLateInJump = rising > 1 && timeWasNotOnGround > kLiftAfter / bulletTimeModifier;
    const bool isNearlyFastEnough = speedToFloor > rising && speedToFloor < rising + kMostLift;
    return isLateInJump && !IsCarriedIntoRoom() && isNearlyFastEnough;
}

// Called in each fixed step. A hero who has come up through a floor is pressed down for a moment, so that he lands on
// it. He may jump on instead.
void HeroMovement::PressOntoPassedFloor() {
    SecondsOfPress() -= Time::FixedDelta();
    const bool isPressed = SecondsOfPress() > 0;
    const bool mayStillLand = SecondsOfPress() >= -kLateLanding; // also right after the press
    const float heightAboveFloor = Feet().y - lastOneWayPassingHeight;
    if (heightAboveFloor < 0 && mayStillLand) StopOnPassedFloor();
    if (heightAboveFloor > 0 && isPressed && !HasJumpedOnFromFloor())
        thisRigidbody->velocity.y -= kPress * Time::FixedDelta();
}

// The hero has come back down to the floor. From now on he is neither pressed nor stopped there.
void HeroMovement::StopOnPassedFloor() {
    thisRigidbody->velocity.y = 0;
    SecondsOfPress() = 0;
    lastOneWayPassingHeight = kNowhere;
}

// Returns whether the hero rises faster than somebody who has been pressed down since he passed the floor.
bool HeroMovement::HasJumpedOnFromFloor() {
    return thisRigidbody->velocity.y >= 1 + kJumpsOn * SecondsOfPress();
}

// The hero has come up through a floor, and lands there unless a jump of his own leads him far above it.
void HeroMovement::FinishPassingFloor(float passedFloor) {
    oneWayPassingHeight = kNowhere; // he may pass the next one
    lastOneWayPassingHeight = passedFloor;
    const float whereJumpBegan = lastUserJumpHeight;
    const bool jumpsFarAbove = whereJumpBegan >= passedFloor - kOwnJump;
    if (!jumpsFarAbove) LandOnPassedFloor();
}

// Called when the hero is above the floor on which he shall land. PressOntoPassedFloor leads him down to it.
void HeroMovement::LandOnPassedFloor() {
    const float floorNearFeet = FindFloorNearFeet();
    if (floorNearFeet == kNowhere) return;
    wasOneWayAssistUsed = false; // his next rise may be helped again
    jumpCountNow = 1;            // if he jumps before he has landed, it is a jump in the air
    const bool isPressedAlready = SecondsOfPress() >= 0;
    if (isPressedAlready) return;
    SecondsOfPress() = kPassPause;
    ShowEffect(fxPlayerLand, {Position().x, floorNearFeet + 1}, fxLandPoolIdx); // the dust of his landing
}

// Returns the height of the first floor from just below the feet up, or kNowhere. What is only above one foot is beside
// the hero, and doesn't count.
float HeroMovement::FindFloorNearFeet() const {
    float aboveOtherFoot = kNowhere;
    for (size_t foot = 0; foot < groundCheckPoints.size(); ++foot) {
        const RayHit floor = Physics::Ray(FloorProbe(foot), {0, 1}, kNearAbove, oneWayMask);
        if (!floor) continue;
        if (aboveOtherFoot != kNowhere) return aboveOtherFoot;
        aboveOtherFoot = floor.point.y;
    }
    return kNowhere;
}

// Decides for each floor below whether it holds the hero or lets him drop. Mostly all feet are above the same one, and
// then the last foot decides: it knows of the rock below any of them.
void HeroMovement::ChooseFloorsToStandOn() {
    isOnOneWayCollision = false;
    bool isRockBelow = false; // so near that he couldn't drop far
    for (const Ref<SceneObject>& foot : groundCheckPoints) {
        RayHit buffer[10];
        const std::span<const RayHit> below = FindBelow(foot->Position(), buffer);
        isRockBelow = isRockBelow || std::ranges::any_of(below, IsRock);
        const bool canDrop = !isRockBelow && !below.empty();
        if (canDrop) isOnOneWayCollision = true; // so DropIfAsked lets him
        SetPassable(below, canDrop && WantsThroughFloors());
    }
}

// Sets whether the hero falls through the floors among these things. Rock always holds him.
void HeroMovement::SetPassable(std::span<const RayHit> things, bool isPassable) {
    for (const RayHit& thing : things)
        if (!IsRock(thing)) thisCollider->Ignore(thing.collider, isPassable);
}

// Returns the floors and the rock right below a foot, which are put into the buffer.
std::span<const RayHit> HeroMovement::FindBelow(Vec2 foot, std::span<RayHit> buffer) const {
    // The ray starts a little higher, because a hero who stands on a floor is exactly on its line.
    const Vec2 from = foot + Vec2(0, kOnLine);
    const int count = Physics::RayAll(from, {0, -1}, kOnLine + kBelow, oneWayMask | kWalls, buffer);
    return buffer.first(size_t(count));
}

// A dash falls through floors, but one that runs along a floor stays on it for as long as it is held.
bool HeroMovement::WantsThroughFloors() const {
    const bool fallsInDash = isDashing && !isOnGround;
    return !isStomping && (IsDropping() || fallsInDash);
}
