// The assists that forgive near misses. Each watches for one kind of miss and adds the missing movement.
#include "common/current.h"
#include "core/settings/game_options.h"
#include "engine/animation/animator.h"
#include "engine/log.h"
#include "engine/physics/body.h"
#include "engine/time.h"
#include "hero/movement/hero_movement.h"
#include "hero/platformer_2d_user_control.h"
#include "npcs/interactable_item.h"
#include "world/level.h"
#include "world/reach/hero_measures.h"

namespace {
// Help up a wall whose top is nearly in reach.
constexpr float kWallBeside = 2;                   // units: no longer a wall when it is farther away
constexpr float kZoneAhead = 6;                    // units in which a door or a trap ahead keeps him from stopping
constexpr float kBlockedTime = 0.02f;              // seconds of running against it
constexpr float kReachAbove = 1.2f;                // above the head: higher tops are out of reach
constexpr float kFreeAhead = 3, kLedgeAway = 2.9f; // units: a column of two is still a ledge
constexpr float kLedgeBelow = 5;                   // units from the probe down to the lowest ledge
constexpr float kLowestLedge = 0.1f;               // units above the feet
constexpr float kSpeedFromGround = 29;             // units a second
constexpr float kFreshJump = 0.15f;                // seconds in which a jump still goes on by itself
constexpr float kJumpFromAbove = 1.5f;             // units below the top; a jump from higher up needs no stopping

// Help onto an edge that a fall would just miss.
constexpr float kLookAhead[] = {0.15f, 0.35f, 0.55f};    // seconds
constexpr float kLookEvery = 0.0025f;                    // seconds
constexpr float kSmallerShares[] = {0.25f, 0.5f, 0.75f}; // of the help, if that is enough

// Help past the edge of an opening above the head.
constexpr float kHalfWidth = hero_measures::kWidth / 2, kHeight = hero_measures::kHeight;
constexpr float kCrouch = 1;                               // units by which it lowers the head
constexpr float kDashLiftsFeet = 0.5f;                     // units
constexpr float kFastestSlide = 15;                        // units a second: more would be seen
constexpr float kSoonest = 0.05f;                          // seconds until the head is there
constexpr float kTakeOff = 1 / 30.f, kReaction = 1 / 60.f; // seconds until it looks up, and until it slides
constexpr float kLeastRoom = 1;                            // units between the head and the rock
constexpr float kClearOfRock = 0.02f;                      // units
constexpr float kBesideEdge = 0.94f;                       // units from the edge to the middle of a hero who fits
constexpr float kLongestFrame = 1 / 30.f;                  // seconds

constexpr float kSlideOffSpeed = 20; // units a second, from solid ground onto a floor to drop through
constexpr float kLongestEntry = 2;   // seconds of the lift into a room from below
constexpr float kEntrySpeed = 10;
constexpr float kRoomEdge = 1;        // units: so high is the edge of a room, below which all is rock
constexpr float kStopEntry = 1111.5f; // so many times slower: it hangs for a moment
constexpr float kShin = 0.3f;
constexpr float kDeepestRoom = 110; // units
constexpr float kStepLift = 30, kStepEnd = 2, kStepIgnored = 0.2f;

float Sign(float value) {
    if (value == 0) return 0;
    return value > 0 ? 1 : -1;
}

// Returns true for doors, exits and traps. Things that a hero can use are none, so he may be lifted to them.
bool IsZone(const Ref<Collider>& thing) {
    return thing && !thing->GetComponent<InteractableItem>();
}

bool IsZoneAround(Vec2 place) {
    Ref<Collider> touched[8];
    const int count = Physics::InBox(place + Vec2(0, 1), {4, 4}, LayerMask{"Player_Triggers"}, touched);
    return std::any_of(touched, touched + count, IsZone);
}

bool IsZoneAhead(Vec2 center, Vec2 feet, Vec2 side) {
    const LayerMask zones{"Player_Triggers"};
    return IsZone(Physics::Ray(center, side, kZoneAhead, zones).collider) ||
           IsZone(Physics::Ray(feet + Vec2(0, 1), side, kZoneAhead, zones).collider);
}

// Returns the top of the wall on that `side`, or no hit when it is too high, or too low to be a wall.
RayHit FindWallTop(Vec2 head, Vec2 feet, Vec2 side) {
    const Vec2 highest = head + Vec2(0, kReachAbove);
    const bool isTooHigh = bool(Physics::Ray(highest, side, kFreeAhead, kWalls));
    if (isTooHigh) return {};
    const RayHit top = Physics::Ray(highest + side * kLedgeAway, {0, -1}, kLedgeBelow, kWalls);
    const bool isHighEnough = top && top.point.y >= feet.y + kLowestLedge;
    return isHighEnough ? top : RayHit();
}

// A sideways push for a hero who would hit his head beside an opening.
struct Slide {
    float velocity = 0; // 0 when there is none
    float target = 0;   // x of the hero where it ends
};

// Returns how a hero slides past the rock that he would hit at `corner`, to the opening on that `side` of it. `rising`
// is his speed, and `delay` the time until he may begin.
Slide FindSlide(Vec2 feet, float rising, float delay, Vec2 corner, float side) {
    const float room = corner.y - feet.y - kHeight - kClearOfRock; // above the head
    const float secondsToRock = room / rising;
    const float secondsLeft = secondsToRock - kReaction - delay;
    if (room <= kLeastRoom || secondsLeft <= kSoonest) return {};

    // The edge of the rock is looked for from inside the opening.
    const RayHit edge = Physics::Ray(corner + Vec2(2 * side, 1), {-side, 0}, 3, kWalls);
    if (!edge || edge.point.x == corner.x) return {};
    const float toEdge = edge.point.x - corner.x;
    const float direction = Sign(toEdge);
    const float way = toEdge + kClearOfRock * direction;
    const bool isTooFar = std::abs(room / way) <= 1 || std::abs(way / secondsLeft) >= kFastestSlide;
    if (isTooFar) return {};
    return {.velocity = way / (secondsToRock - std::min(Time::Delta(), kLongestFrame)),
            .target = edge.point.x + kBesideEdge * direction};
}

// Looks for rock above both sides of the head, as far as the jump will `rise`. Rock above only one of them has an
// opening beside it.
Slide FindSlideIntoOpening(Vec2 feet, Vec2 velocity, float rise, float delay) {
    const RayHit right = Physics::Ray(feet + Vec2(kHalfWidth, kHeight), velocity, rise, kWalls);
    const RayHit left = Physics::Ray(feet + Vec2(-kHalfWidth, kHeight), velocity, rise, kWalls);
    if (left && !right) return FindSlide(feet, velocity.y, delay, left.point, 1);
    if (right && !left) return FindSlide(feet, velocity.y, delay, right.point, -1);
    return {};
}
}

// Helps a hero who runs against a wall up onto it, if its top is nearly in reach. Called in every fixed step.
void HeroMovement::FixedUpdateWallAssist(bool isActuallyMoving) {
    if (wasWallAssistUsed) return ContinueWallAssist();
    timeSinceWallAssistUsed += Time::FixedDelta();
    const float intent = userControl->wasDashInput ? float(dashDirection) : movementInput;
    UpdateBlockedTime(intent, isActuallyMoving);
    const bool isBlocked = isBlockedByWallTime > 0;
    const bool runsOrDashes = isOnGround || wasDashing || wasAirDashSinceGrounded;
    const bool isFallingPast = !runsOrDashes && thisRigidbody->velocity.y <= 0;
    if (!isBlocked || isFallingPast) return;

    const bool needsTwoSteps = runsOrDashes || didActuallyJump; // however long a step is
    const float needed = needsTwoSteps ? std::max(Time::FixedDelta(), kBlockedTime) : kBlockedTime;
    if (isBlockedByWallTime > needed / bulletTimeModifier && GameOptions::FindInstance()->wallAssistEnabled)
        TryWallAssist(intent);
}

// Counts how long the hero has been running against the same wall.
void HeroMovement::UpdateBlockedTime(float intent, bool isActuallyMoving) {
    const bool hasTurned = intent != wallAssistMovementIntent;
    wallAssistMovementIntent = intent;
    const bool wasJustHelped = timeSinceWallAssistUsed <= Time::FixedDelta();
    const bool isInOpening = wantsToLeaveLevel || wantedToLeaveLevel;
    const bool mayClimb = !isStomping && !userControl->crouch && !wasJustHelped && !isInOpening;
    const bool isBlocked = intent != 0 && !isActuallyMoving && mayClimb;
    if (!isBlocked || hasTurned) isBlockedByWallTime = 0;
    if (isBlocked) isBlockedByWallTime += Time::FixedDelta();
}

// Ends the help when the hero is over the top, or stands again where he was.
void HeroMovement::ContinueWallAssist() {
    if (isDashing) StopDash();
    const Vec2 side{Sign(wallAssistMovementIntent), 0};
    if (!IsBesideClimbedWall(side)) return EndWallAssistOnTop(side);
    const bool stands = isOnGround && std::abs(thisRigidbody->velocity.y) <= kStill;
    if (!stands) return;
    wasWallAssistUsed = false;
    wallAssistFromDash = false;
    timeSinceWallAssistUsed = 0;
}

bool HeroMovement::IsBesideClimbedWall(Vec2 side) const {
    // Of a rock that hangs in the air only the head is beside it at first.
    const bool isBelowTop = thisRigidbody->velocity.y > 0 && Feet().y < wallAssistTargetPositionY;
    return isBelowTop || Physics::Ray(playerCenter->Position(), side, kWallBeside, kWalls) ||
           Physics::Ray(Feet(), side, kWallBeside, kWalls);
}

// Stops the rise, so that the hero steps onto the ledge and isn't thrown over it. A jump that would have got up there
// by itself goes on.
void HeroMovement::EndWallAssistOnTop(Vec2 side) {
    wasWallAssistUsed = false;
    timeSinceWallAssistUsed = 0;
    isBlockedByWallTime = 0;
    const bool wasThrownUp = wasWallAssistFromGround || wallAssistFromDash;
    const bool hasRisen = Position().y > wallAssistPositionYUsed;
    const bool jumpsOn =
        timeSinceLastJump <= kFreshJump && lastUserJumpHeight >= wallAssistTargetPositionY - kJumpFromAbove;
    if (!wasThrownUp || !hasRisen || jumpsOn) return;
    if (!IsZoneAhead(playerCenter->Position(), Feet(), side)) thisRigidbody->velocity.y = 0;
}

// Gives the hero the speed that gets him up the wall before him, unless a door or a trap is up there.
void HeroMovement::TryWallAssist(float intent) {
    const RayHit top = FindWallTop(playerTop->Position(), Feet(), {Sign(intent), 0});
    if (!top || IsZoneAround(top.point)) return;
    const float needed = SpeedToRise(top.point.y - Feet().y + 0.2f);
    const bool isFromDash = isDashing || wasDashing;
    float& rising = thisRigidbody->velocity.y;
    const bool getsUpByItself = rising >= needed && !isOnGround && !isFromDash;
    if (getsUpByItself) return;

    float speed = needed;
    if (isOnGround) speed = kSpeedFromGround * bulletTimeModifier;
    if (isFromDash) speed = dashSpeed * bulletTimeModifier;
    rising = std::max(speed, rising);
    jumpCountNow = 0;
    if (isOnGround) didActuallyJump = true;
    wasWallAssistUsed = true;
    wasWallAssistFromGround = isOnGround;
    wallAssistFromDash = isFromDash;
    wallAssistPositionYUsed = Position().y;
    wallAssistTargetPositionY = top.point.y;
    UpdateGravity(); // a dash had none
}

// Pushes a hero on who falls and would just miss an edge. Called in every fixed step.
void HeroMovement::UpdateEdgeAssist() {
    const bool isFalling = !isOnGround && thisRigidbody->velocity.y < 0 && movementInput != 0;
    if (wasEdgeAssistUsed) {
        edgeAssistTimer -= Time::FixedDelta();
        const bool hasTurned = edgeAssistVelocity * movementInput < 0;
        if (!isFalling || edgeAssistTimer <= 0 || hasTurned) EndEdgeAssist();
    }
    if (!isFalling || wasEdgeAssistUsed) return; // a help that runs would be counted twice

    // All lengths are tried, and for the whole of the step that follows: else the hero would meet other ledges at other
    // frame rates.
    for (float seconds : kLookAhead)
        for (float later = 0; later < Time::FixedDelta() - 1e-4f; later += kLookEvery)
            if (TryEdgeAssist(seconds + later)) return;
}

void HeroMovement::EndEdgeAssist() {
    wasEdgeAssistUsed = false;
    edgeAssistVelocity = 0;
    thisRigidbody->gravityScale = originalGravityScale;
}

// Begins the help if only that gets the hero onto ground after so many seconds. Returns whether it does.
bool HeroMovement::TryEdgeAssist(float seconds) {
    const Vec2 unhelped = predictFallPosition(false, seconds), helped = predictFallPosition(true, seconds);
    if (!LandsAt(helped)) return false;
    const bool needsNoHelp = FindLanding(unhelped) || FindLanding(unhelped + Vec2(0, kShin));
    if (needsNoHelp) return false;

    float share = 1;
    for (float smaller : kSmallerShares) {
        if (!LandsAt(Lerp(unhelped, helped, smaller))) continue;
        share = smaller;
        break;
    }
    wasEdgeAssistUsed = true;
    edgeAssistVelocity = movementInput * edgeAssistMaxVelocity * share;
    edgeAssistTimer = seconds;
    thisRigidbody->gravityScale = originalGravityScale;
    return true;
}

RayHit HeroMovement::FindLanding(Vec2 feet) const {
    return Physics::Ray(feet, {0, -1}, 1, oneWayMask | kWalls);
}

bool HeroMovement::LandsAt(Vec2 feet) const {
    const RayHit ground = FindLanding(feet);
    return ground && ground.distance > 0; // feet that are in the ground would have landed before
}

// Slides a hero who jumps beside an opening above him into it, so that he doesn't hit his head. Called once a frame.
void HeroMovement::UpdateEntranceUpAssist() {
    const Vec2 velocity = thisRigidbody->velocity;
    const bool isJumping = !isOnGround && jumpInput && velocity.y > 0;
    if (!isJumping) return EndEntranceUpAssist();

    // Short steps notice earlier that the feet have left the ground. The reach is the same for all.
    const bool isFromGround = timeWasNotOnGround < timeSinceLastJump;
    const float delay = isFromGround ? std::max(0.f, kTakeOff - (timeSinceLastJump - Time::Delta())) : 0;
    const float rise = velocity.Length() * velocity.y / (2 * thisRigidbody->gravityScale * Physics::kGravity);
    const Slide slide = FindSlideIntoOpening(Position(), velocity, rise, delay);
    if (slide.velocity != 0) {
        upAssistVelocity = slide.velocity;
        upAssistTargetPosition = slide.target;
        wasUpAssistVelocityUsed = true;
    }
    const bool isStillOnWay = (upAssistTargetPosition - Position().x) * upAssistVelocity > 0;
    if (!isStillOnWay) EndEntranceUpAssist();
}

void HeroMovement::EndEntranceUpAssist() {
    upAssistVelocity = 0;
    wasUpAssistVelocityUsed = false;
}

// A hero who crouches on a floor, but with one foot on rock, is moved off the rock, so that he can drop.
void HeroMovement::UpdateJumpDownAssist() {
    jumpDownAssistVelocity = 0;
    const bool wantsToDrop = isOnGround && isOnOneWayCollision && isCrouching;
    if (!wantsToDrop) return;
    const Vec3 half(thisCollider->size.x / 2, 0);
    const bool isLeftOnRock = bool(Physics::Ray(Position() - half, {0, -1}, hero_measures::kDropRoom, kWalls));
    const bool isRightOnRock = bool(Physics::Ray(Position() + half, {0, -1}, hero_measures::kDropRoom, kWalls));
    if (isLeftOnRock && !isRightOnRock) jumpDownAssistVelocity = kSlideOffSpeed;
    if (isRightOnRock && !isLeftOnRock) jumpDownAssistVelocity = -kSlideOffSpeed;
}

// Carries the hero up through the floor of a room, until there is something to stand on, be it beside the opening.
void HeroMovement::CheckStopAtOneWayPlatform() {
    if (!stopAtOneWayPlatform) return;
    stopAtOneWayPlatformTime += Time::Delta();
    float& rising = thisRigidbody->velocity.y;
    const RayHit below = Physics::Ray(Feet() + Vec2(0, -1), {0, -1}, 100, whatIsGround);
    const std::shared_ptr<Level> room = CurrentRoom();
    const bool isOverFloor = below && (!room || below.point.y > room->lowestColliderYPosition + kRoomEdge);
    if (!isOverFloor && stopAtOneWayPlatformTime <= kLongestEntry) {
        rising = std::max(kEntrySpeed, rising);
        return;
    }
    rising /= kStopEntry;
    stopAtOneWayPlatform = false;
    lastUserJumpHeight = kNowhere;
    userControl->enteringLevelBlockStomp = false;
}

// Puts the hero on the ground below him, as if he had always stood there.
void HeroMovement::AlignWithGround() {
    // The ray starts a little higher, because a hero who stands on a floor is exactly on its line.
    const RayHit ground = Physics::Ray(Position() + Vec3(0, kShin), {0, -1}, kDeepestRoom, oneWayMask | kWalls);
    if (!ground) return LogWarning("Player raycast missed ground");
    SetPosition(ground.point);
    remotePosition = ground.point;
    EndFlight();
    isOnGround = true;
    didActuallyJump = false;
    timeWasNotOnGround = 0;
    for (const char* trigger : {"Land", "LandMove", "Fall"}) anim->ResetTrigger(trigger);
}

// Does what `alignWithGround` asks for. Called before each picture.
void HeroMovement::CheckAlignWithGround() {
    if (!alignWithGround) return;
    alignWithGround = false;
    AlignWithGround();
    timeSinceAlignedWithGround = 0;
}

// Returns true when a hero whose head is down can raise it. This matters in the air, too: a hero who stretched into a
// rock would fly through it.
bool HeroMovement::HasRoomToStretch() const {
    const auto isRockAbove = [this](float side) {
        return bool(Physics::Ray(Position() + Vec3(side, kHeight - kCrouch), {0, 1}, kCrouch, kWalls));
    };
    return !isRockAbove(-kHalfWidth) && !isRockAbove(0) && !isRockAbove(kHalfWidth);
}

// A dash lifts the feet, a crouch lowers the head. Under low rock the head stays down, whatever he does.
void HeroMovement::UpdateCollider() {
    const bool isHeadDown = thisCollider->offset.y < initColliderOffset.y;
    const bool isUnderRock = isHeadDown && !HasRoomToStretch();
    float feetUp = 0, headDown = 0; // units
    if (isDashing && !isUnderRock)
        feetUp = kDashLiftsFeet;
    else if (isUnderRock || isCrouching || anim->GetBool("Crouch"))
        headDown = kCrouch;
    const Vec2 less{0, feetUp + headDown}, shift{0, (feetUp - headDown) / 2};
    thisCollider->size = initColliderSize - less;
    thisCollider->offset = initColliderOffset + shift;
    playerTrigger->size = initTriggerSize - less;
    playerTrigger->offset = initTriggerOffset + shift;
}

// Lifts the hero over a step that is too low to be a wall.
void HeroMovement::MoveUpWhileBlockedByLowGround() {
    const float way = movementInput + (isDashing ? float(dashDirection) : 0);
    const Vec2 feet = Position(), knee = feet + Vec2(0, singleStepJumpHeight);
    const bool isStep = bool(Physics::Ray(feet, {1.5f * way, 0}, singleStepJumpHeight, kWalls));
    const bool isWall = bool(Physics::Ray(knee, {way, 0}, singleStepJumpHeight, kWalls));
    const bool isRising = thisRigidbody->velocity.y > kStill;
    if (!isStep || isWall || isRising) return StopMovingUpWhileBlockedByLowGround();
    thisRigidbody->velocity.y = kStepLift;
    movingUpBlockedOnSmallPlatform = true;
}

void HeroMovement::StopMovingUpWhileBlockedByLowGround() {
    if (!movingUpBlockedOnSmallPlatform) return;
    movingUpBlockedOnSmallPlatform = false;
    thisRigidbody->velocity.y = kStepEnd;
    timeWasNotOnGround = -0.5f; // the next half second doesn't count as a fall
    ignoreFallTime = kStepIgnored;
}
