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
constexpr float kWallBeside = 2;                     // units: no longer a wall when it is farther away
constexpr float kZoneBeside = 6;                     // where a door or a trap ahead keeps its distance
constexpr float kBlocked = 0.02f;                    // seconds of running against it
constexpr float kReachAbove = 1.2f;                  // above the head: higher tops are out of reach
constexpr float kFreeAhead = 3, kLedgeAway = 2.9f;   // units: a column of two is still a ledge
constexpr float kLedgeBelow = 5, kLedgeAbove = 0.1f; // from the probe down to the lowest; and above the feet
constexpr float kSpeedFromGround = 29;               // units a second
constexpr float kFreshJump = 0.15f;                  // seconds in which a jump still goes on by itself
constexpr float kJumpFromAbove = 1.5f;               // units below the top; a jump from higher up needs no stopping

// Help onto an edge that a fall would just miss.
constexpr float kLookAhead[] = {0.15f, 0.35f, 0.55f}; // seconds
constexpr float kLookEvery = 0.0025f;                 // seconds
constexpr float kShares[] = {0.25f, 0.5f, 0.75f};     // of the help, if that is enough

// Help past the edge of an opening above the head.
constexpr float kHalfWidth = hero_measures::kWidth / 2, kHeight = hero_measures::kHeight;
constexpr float kCrouch = 1;                               // units by which it lowers the head
constexpr float kFastestSlide = 15;                        // units a second: more would be seen
constexpr float kSoonest = 0.05f;                          // seconds until the head is there
constexpr float kTakeOff = 1 / 30.f, kReaction = 1 / 60.f; // seconds until it looks up, and until it slides
constexpr float kLongestFrame = 1 / 30.f;                  // seconds

constexpr float kSlideOff = 20;    // units a second, from solid ground onto a floor to drop through
constexpr float kLongestEntry = 2; // seconds of the lift into a room from below
constexpr float kEntrySpeed = 10;
constexpr float kEdge = 1;            // units: so high is the edge of a room, below which all is rock
constexpr float kStopEntry = 1111.5f; // so many times slower: it hangs for a moment
constexpr float kShin = 0.3f;
constexpr float kDeep = 110; // units: no room is deeper
constexpr float kStepLift = 30, kStepEnd = 2, kStepIgnored = 0.2f;

int Sign(float value) {
    return value > 0 ? 1 : value < 0 ? -1 : 0;
}
// Returns true for doors, exits and traps. Things that a hero can use are none, so he may be lifted to them.
bool IsZone(const Ref<Collider>& thing) {
    return thing && !thing->GetComponent<InteractableItem>();
}

struct Slide {
    float velocity = 0, target = 0; // across; 0 when there is none
};

// Returns how a jump slides past a corner above it, toward the opening on that `side`.
Slide FindSlide(Vec2 feet, float rising, float early, Vec2 corner, float side) {
    const float room = corner.y - feet.y - kHeight - 0.02f, seconds = room / rising - kReaction - early;
    if (room <= 1 || seconds <= kSoonest) return {};
    const RayHit edge = Physics::Ray(corner + Vec2(2 * side, 1), {-side, 0}, 3, kWalls);
    if (!edge || edge.point.x == corner.x) return {};
    float way = edge.point.x - corner.x;
    way += 0.02f * float(Sign(way));
    if (std::abs(room / way) <= 1 || std::abs(way / seconds) >= kFastestSlide) return {};
    return {way / (room / rising - std::min(Time::Delta(), kLongestFrame)), edge.point.x + 0.94f * float(Sign(way))};
}
}

void HeroMovement::FixedUpdateWallAssist(bool isActuallyMoving) {
    const float intent = userControl->wasDashInput ? float(dashDirection) : movementInput;
    ScaleDashDistortion();
    if (wasWallAssistUsed) return ContinueWallAssist();

    const float step = Time::FixedDelta();
    timeSinceWallAssistUsed += step;
    const bool isBlocked = intent != 0 && !isActuallyMoving && !isStomping && !userControl->crouch &&
                           timeSinceWallAssistUsed > step && !wantsToLeaveLevel && !wantedToLeaveLevel;
    // Turning away from one wall is no running against another.
    const bool hasTurned = std::exchange(wallAssistMovementIntent, intent) != intent;
    isBlockedByWallTime = !isBlocked ? 0 : hasTurned ? step : isBlockedByWallTime + step;
    if (!isBlocked) return;
    const bool isDeliberate = isOnGround || wasDashing || wasAirDashSinceGrounded;
    if (!isDeliberate && thisRigidbody->velocity.y <= 0) return;
    const float needed = isDeliberate || didActuallyJump ? std::max(step, kBlocked) : kBlocked;
    if (isBlockedByWallTime > needed / bulletTimeModifier && GameOptions::FindInstance()->wallAssistEnabled)
        TryWallAssist(intent);
}

void HeroMovement::ContinueWallAssist() {
    if (isDashing) StopDash();
    Vec2& velocity = thisRigidbody->velocity;
    const Vec2 side{float(Sign(wallAssistMovementIntent)), 0};
    const Vec2 center = playerCenter->Position(), feet = groundCheckPoints.at(0)->Position();
    // Of a rock that hangs in the air only the head is beside it at first.
    const bool isBelowTop = velocity.y > 0 && feet.y < wallAssistTargetPositionY;
    if (isBelowTop || Physics::Ray(center, side, kWallBeside, kWalls) ||
        Physics::Ray(feet, side, kWallBeside, kWalls)) {
        if (!isOnGround || std::abs(velocity.y) > kStill) return;
        wasWallAssistUsed = wallAssistFromDash = false;
        timeSinceWallAssistUsed = 0;
        return;
    }
    // The hero is over the top.
    wasWallAssistUsed = false;
    timeSinceWallAssistUsed = isBlockedByWallTime = 0;
    const LayerMask zones{"Player_Triggers"};
    if (IsZone(Physics::Ray(center, side, kZoneBeside, zones).collider) ||
        IsZone(Physics::Ray(feet + Vec2(0, 1), side, kZoneBeside, zones).collider))
        return;
    const bool jumpsOn =
        timeSinceLastJump <= kFreshJump && lastUserJumpHeight >= wallAssistTargetPositionY - kJumpFromAbove;
    if (Position().y <= wallAssistPositionYUsed || jumpsOn) return;
    if (wasWallAssistFromGround || wallAssistFromDash) velocity.y = 0;
}

void HeroMovement::TryWallAssist(float intent) {
    const Vec2 side{float(Sign(intent)), 0}, above = playerTop->Position() + Vec3(0, kReachAbove);
    if (Physics::Ray(above, side, kFreeAhead, kWalls)) return;
    const RayHit ledge = Physics::Ray(above + side * kLedgeAway, {0, -1}, kLedgeBelow, kWalls);
    const float feet = groundCheckPoints.at(0)->Position().y;
    if (!ledge || ledge.point.y < feet + kLedgeAbove) return;
    Ref<Collider> zones[8];
    const int count = Physics::InBox(ledge.point + Vec2(0, 1), {4, 4}, LayerMask{"Player_Triggers"}, zones);
    if (std::any_of(zones, zones + count, IsZone)) return;

    const float needed = SpeedToRise(ledge.point.y - feet + 0.2f);
    const bool fromDash = isDashing || wasDashing;
    const float rising = thisRigidbody->velocity.y;
    if (rising >= needed && !isOnGround && !fromDash) return;
    wasWallAssistFromGround = isOnGround;
    wallAssistFromDash = fromDash;
    jumpCountNow = 0;
    const float speed = fromDash     ? dashSpeed * bulletTimeModifier
                        : isOnGround ? kSpeedFromGround * bulletTimeModifier
                                     : needed;
    thisRigidbody->velocity.y = std::max(speed, rising);
    wasWallAssistUsed = true;
    UpdateGravity();
    wallAssistPositionYUsed = Position().y;
    wallAssistTargetPositionY = ledge.point.y;
    if (isOnGround) didActuallyJump = true;
}

void HeroMovement::UpdateEdgeAssist() {
    const bool falls = !isOnGround && thisRigidbody->velocity.y < 0 && movementInput != 0;
    if (wasEdgeAssistUsed) {
        edgeAssistTimer -= Time::FixedDelta();
        if (!falls || edgeAssistTimer <= 0 || edgeAssistVelocity * movementInput < 0) {
            wasEdgeAssistUsed = false;
            edgeAssistVelocity = 0;
            thisRigidbody->gravityScale = originalGravityScale;
        }
    } else {
        edgeAssistVelocity = 0;
    }
    if (!falls || wasEdgeAssistUsed) return; // a help that runs would be counted twice

    // All lengths are tried, and for the whole of the step that follows: else the hero would meet other ledges at other
    // frame rates.
    for (float seconds : kLookAhead)
        for (float later = 0; later < Time::FixedDelta() - 1e-4f; later += kLookEvery)
            if (TryEdgeAssist(seconds + later)) return;
}

bool HeroMovement::TryEdgeAssist(float seconds) {
    auto lands = [&](Vec2 point) { return Physics::Ray(point, {0, -1}, 1, oneWayMask | kWalls); };
    const Vec2 without = predictFallPosition(false, seconds), with = predictFallPosition(true, seconds);
    const RayHit helped = lands(with);
    // A hero just below a floor has landed there already.
    if (!helped || helped.distance == 0 || lands(without) || lands(without + Vec2(0, kShin))) return false;
    wasEdgeAssistUsed = true;
    edgeAssistVelocity = movementInput * edgeAssistMaxVelocity;
    edgeAssistTimer = seconds;
    thisRigidbody->gravityScale = originalGravityScale;
    for (float share : kShares) {
        const RayHit hit = lands(Lerp(without, with, share));
        if (!hit || hit.distance == 0) continue;
        edgeAssistVelocity *= share;
        break;
    }
    return true;
}

void HeroMovement::UpdateEntranceUpAssist() {
    const Vec2 velocity = thisRigidbody->velocity;
    if (isOnGround || !jumpInput || velocity.y <= 0) {
        upAssistVelocity = 0;
        wasUpAssistVelocityUsed = false;
        return;
    }
    // Short steps notice earlier that the feet have left the ground. The reach is the same for all.
    const bool isFromGround = timeWasNotOnGround < timeSinceLastJump;
    const float early = isFromGround ? std::max(0.f, kTakeOff - (timeSinceLastJump - Time::Delta())) : 0;
    const float rise = velocity.Length() * velocity.y / (2 * thisRigidbody->gravityScale * Physics::kGravity);
    const Vec2 feet = Position();
    const RayHit right = Physics::Ray(feet + Vec2(kHalfWidth, kHeight), velocity, rise, kWalls);
    const RayHit left = Physics::Ray(feet + Vec2(-kHalfWidth, kHeight), velocity, rise, kWalls);
    if (bool(left) != bool(right)) {
        const Slide slide = FindSlide(feet, velocity.y, early, left ? left.point : right.point, left ? 1 : -1);
        if (slide.velocity != 0) {
            upAssistVelocity = slide.velocity;
            upAssistTargetPosition = slide.target;
            wasUpAssistVelocityUsed = true;
        }
    }
    if (!wasUpAssistVelocityUsed) return;
    if ((upAssistTargetPosition - feet.x) * upAssistVelocity > 0) return;
    upAssistVelocity = 0;
    wasUpAssistVelocityUsed = false;
}

void HeroMovement::UpdateJumpDownAssist() {
    jumpDownAssistVelocity = 0;
    if (!isOnGround || !isOnOneWayCollision || !isCrouching) return;
    const Vec3 half(thisCollider->size.x / 2, 0);
    const bool isLeftSolid = bool(Physics::Ray(Position() - half, {0, -1}, hero_measures::kDropRoom, kWalls));
    const bool isRightSolid = bool(Physics::Ray(Position() + half, {0, -1}, hero_measures::kDropRoom, kWalls));
    if (isLeftSolid != isRightSolid) jumpDownAssistVelocity = isLeftSolid ? kSlideOff : -kSlideOff;
}

// Carries the hero up through the floor of a room, until there is something to stand on, be it beside the opening.
void HeroMovement::CheckStopAtOneWayPlatform() {
    if (!stopAtOneWayPlatform) return;
    stopAtOneWayPlatformTime += Time::Delta();
    float& rising = thisRigidbody->velocity.y;
    const RayHit below = Physics::Ray(groundCheckPoints.at(0)->Position() + Vec3(0, -1), {0, -1}, 100, whatIsGround);
    const std::shared_ptr<Level> room = CurrentRoom();
    const bool isOverFloor = below && (!room || below.point.y > room->lowestColliderYPosition + kEdge);
    if (!isOverFloor && stopAtOneWayPlatformTime <= kLongestEntry) {
        rising = std::max(kEntrySpeed, rising);
        return;
    }
    rising /= kStopEntry;
    stopAtOneWayPlatform = false;
    lastUserJumpHeight = kNowhere;
    userControl->enteringLevelBlockStomp = false;
}

void HeroMovement::AlignWithGround() {
    // The ray starts a little higher, because a hero who stands on a floor is exactly on its line.
    const RayHit ground = Physics::Ray(Position() + Vec3(0, kShin), {0, -1}, kDeep, oneWayMask | kWalls);
    if (!ground) return LogWarning("Player raycast missed ground");
    SetPosition(ground.point);
    remotePosition = ground.point;
    EndFlight();
    isOnGround = true;
    didActuallyJump = false;
    timeWasNotOnGround = timeSinceAlignedWithGround = 0;
    for (const char* trigger : {"Land", "LandMove", "Fall"}) anim->ResetTrigger(trigger);
}

void HeroMovement::CheckAlignWithGround() {
    if (!std::exchange(alignWithGround, false)) return;
    AlignWithGround();
    timeSinceAlignedWithGround = 0;
}

// This matters in the air, too: a hero who stretched into a rock would fly through it.
bool HeroMovement::HasRoomToStretch() const {
    return std::ranges::none_of(std::array{-kHalfWidth, 0.f, kHalfWidth}, [this](float side) {
        return bool(Physics::Ray(Position() + Vec3(side, kHeight - kCrouch), {0, 1}, kCrouch, kWalls));
    });
}

// A dash lifts the feet, a crouch lowers the head. Under low rock the head stays down, whatever he does.
void HeroMovement::UpdateCollider() {
    const bool isUnderRock = thisCollider->offset.y < initColliderOffset.y && !HasRoomToStretch();
    const bool liftsFeet = isDashing && !isUnderRock, isLow = isUnderRock || isCrouching || anim->GetBool("Crouch");
    const Vec2 less = liftsFeet ? Vec2(0, 0.5f) : isLow ? Vec2(0, kCrouch) : Vec2();
    const Vec2 shift = liftsFeet ? less / 2 : -less / 2;
    thisCollider->size = initColliderSize - less;
    thisCollider->offset = initColliderOffset + shift;
    playerTrigger->size = initTriggerSize - less;
    playerTrigger->offset = initTriggerOffset + shift;
}

void HeroMovement::MoveUpWhileBlockedByLowGround() {
    const float way = movementInput + (isDashing ? float(dashDirection) : 0);
    const Vec2 feet = Position();
    const bool isLow = bool(Physics::Ray(feet, {1.5f * way, 0}, singleStepJumpHeight, kWalls));
    const bool isHigh =
        bool(Physics::Ray(feet + Vec2(0, singleStepJumpHeight), {way, 0}, singleStepJumpHeight, kWalls));
    if (!isLow || isHigh || thisRigidbody->velocity.y > kStill) return StopMovingUpWhileBlockedByLowGround();
    thisRigidbody->velocity.y = kStepLift;
    movingUpBlockedOnSmallPlatform = true;
}

void HeroMovement::StopMovingUpWhileBlockedByLowGround() {
    if (!std::exchange(movingUpBlockedOnSmallPlatform, false)) return;
    thisRigidbody->velocity.y = kStepEnd;
    timeWasNotOnGround = -0.5f;
    ignoreFallTime = kStepIgnored;
}
