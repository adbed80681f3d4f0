// What a hero stands on, up and down slopes and low steps.
#include "core/profile/hero_stats.h"
#include "engine/physics/body.h"
#include "engine/time.h"
#include "hero/movement/hero_movement.h"

namespace {
constexpr float kRestGap = 0.07f;     // bodies rest up to this far above the ground
constexpr float kBesideWall = 0.04f;  // so far inside the box nothing steep reaches below the feet
constexpr float kKnee = 0.6f;         // above the feet: from there the ground is looked for
constexpr float kStepSpeed = 24;      // units a second, up and down small steps
constexpr float kFollowedDown = 0.8f; // below the feet: the ground may fall away so much in a step before it is left
constexpr float kWallNormal = 0.5f;   // height of a normal: less is a wall
constexpr float kTakeOffSpeed = 3;    // units a second away from the ground: less is a bump on the way
constexpr float kStandingGap = 0.1f;  // units above the ground that are as good as none, also on a slope
constexpr float kLevelStandingGap = 0.02f; // on level ground, so that every jump begins at the same height
constexpr float kLevelNormal = 0.05f;      // width of a normal: less is no slope
}

// Decides whether the hero stands on the ground.
void HeroMovement::FindGround() {
    footing = FindFooting();
    const bool isInsideGround = footing.gap <= -kStandingGap; // pressed into it, or running under a floor
    if (!isInsideGround) standsOn = footing.ground;
    const bool isTakingOff = IsTakingOff();
    // Whoever stood on the ground also follows it where it falls away.
    const bool followsGround = isOnGround && footing.isFound && !isTakingOff;
    const bool isNearGround = followsGround || IsGroundBelow();
    if (!isNearGround) {
        isOnGround = false;
    } else if (!isTakingOff) {
        if (!isOnGround) EndFlight(); // here, as the landing may be over by the end of the frame, or come with a press
        isOnGround = true;
        didActuallyJump = false;
        lastUserJumpHeight = kNowhere;
    }
}

// Gives back what the hero has once in the air.
void HeroMovement::EndFlight() {
    HeroStats::CleanStatValue(StatsNames::AirKills);
    jumpCountNow = 0;
    isDashingAllowed = 0;
}

// Whoever runs up a slope and over its top rises without leaving the ground.
bool HeroMovement::IsTakingOff() const {
    const Vec2 velocity = thisRigidbody->velocity;
    const bool risesFromGround = velocity.Dot(footing.normal) > kTakeOffSpeed;
    const bool risesFasterThanSlope = velocity.y > climbSpeed + kTakeOffSpeed;
    return risesFromGround && risesFasterThanSlope;
}

// Returns true when something holds the hero right below his feet: under the middle, beside them, or in between.
bool HeroMovement::IsGroundBelow() const {
    Ref<Collider> touched[8];
    const int nearMiddle = Physics::InCircle(Feet(), groundedRadius, whatIsGround, touched);
    if (IsAnySolid({touched, size_t(nearMiddle)})) return true;

    const float toSide = initColliderSize.x / 2 + 0.03f;
    if (IsGroundBeside(-toSide) || IsGroundBeside(toSide)) return true;

    // A post or the crest of a hill may carry the box between those three places.
    const Vec2 soles = {initColliderSize.x - 2 * kBesideWall, kRestGap};
    const int below = Physics::InBox(Feet() - Vec2(0, kRestGap / 2), soles, whatIsGround, touched);
    return IsAnySolid({touched, size_t(below)});
}

bool HeroMovement::IsGroundBeside(float toSide) const {
    const RayHit ground = Physics::Ray(Feet() + Vec2(toSide, 0.05f), {0, -1}, 0.05f + kRestGap, whatIsGround);
    const bool isWall = ground && ground.distance == 0; // it reaches above the feet
    return ground && !isWall && !thisCollider->Ignores(*ground.collider);
}

// The box stands on what is highest below it: on a slope that is under one of its corners.
HeroMovement::Footing HeroMovement::FindFooting() const {
    Footing highest;
    for (float side : {0.f, -0.98f, 0.98f}) {
        const Footing found = FindFootingAt(side * initColliderSize.x / 2);
        const bool isHigher = found.isFound && (!highest.isFound || found.gap < highest.gap);
        if (isHigher) highest = found;
    }
    if (!isOnGround) return highest;
    const float groundHeight = highest.isFound ? -highest.gap : 0, rampHeight = FindStepAhead();
    if (rampHeight > groundHeight) return {.isFound = true, .gap = -rampHeight};
    return highest;
}

// Looks for ground from the height of the knees down, so far to the side of the hero's middle.
HeroMovement::Footing HeroMovement::FindFootingAt(float toSide) const {
    RayHit hits[8];
    const Vec2 knee = Vec2(Position()) + Vec2(toSide, kKnee);
    const int count = Physics::RayAll(knee, {0, -1}, kKnee + kFollowedDown, whatIsGround, hits);
    for (const RayHit& hit : std::span(hits, size_t(count))) {
        const bool isWall = hit.distance == 0 || hit.normal.y < kWallNormal;
        if (isWall || thisCollider->Ignores(*hit.collider)) continue;
        return {.isFound = true, .normal = hit.normal, .gap = hit.distance - kKnee, .ground = hit.collider};
    }
    return {};
}

// A low step is run over as if a ramp led up to it. Returns how high above his feet the hero will be on that ramp after
// this fixed step, or kNowhere.
float HeroMovement::FindStepAhead() const {
    constexpr float kEvery = 0.2f; // units between two looks
    const float running = thisRigidbody->velocity.x;
    if (std::abs(running) < 1) return kNowhere;
    const float side = std::copysign(1.f, running);
    // Where the leading corner of his box will be.
    const Vec2 nextCorner = Vec2(Position()) + Vec2(side * initColliderSize.x / 2 + running * Time::FixedDelta(), 0);
    float height = kNowhere;
    for (float ahead = 0; ahead < singleStepJumpHeight + kEvery; ahead += kEvery) {
        const Vec2 above = nextCorner + Vec2(side * ahead, singleStepJumpHeight);
        const RayHit top = Physics::Ray(above, {0, -1}, singleStepJumpHeight, kWalls);
        const bool isWall = top && top.distance == 0;
        if (isWall) break;
        const bool isStep = top && top.normal.y > kWallNormal;
        if (!isStep) continue;
        const float rampLength = std::max(0.f, ahead - kEvery); // it rises by one unit for each
        height = std::max(height, top.point.y - Position().y - rampLength);
    }
    return height;
}

// Turns the hero's speed along the ground. Without this he would hop down every slope, and slide down it while he
// stands. Returns false for a hero in free flight.
bool HeroMovement::FollowGround() {
    const bool isLifted = wasWallAssistUsed || movingUpBlockedOnSmallPlatform || IsTakingOff();
    const bool isDropping = isStomping || oneWayPlatformFallingTime > 0;
    climbSpeed = 0; // only now, because IsTakingOff compares with that of the last step
    if (isStomping) SlowStompAboveGround();
    if (!isOnGround || !footing.isFound || isLifted || isDropping) return false;

    const bool isLevel = std::abs(footing.normal.x) < kLevelNormal;
    const float widestGap = isLevel ? kLevelStandingGap : kStandingGap;
    const bool isOffGround = footing.gap > widestGap || footing.gap < -kStandingGap;
    const float backToGround = isOffGround ? footing.gap / Time::FixedDelta() : 0;
    Vec2& velocity = thisRigidbody->velocity;
    climbSpeed = footing.ClimbSpeed(velocity.x) - std::clamp(backToGround, -kStepSpeed, kStepSpeed);
    // The physics will take away again what gravity does in a step.
    velocity.y = climbSpeed + Physics::kGravity * thisRigidbody->gravityScale * Time::FixedDelta();
    return true;
}

// A stomp ends where it comes down, and doesn't glance off a slope.
void HeroMovement::SlowStompAboveGround() {
    Vec2& velocity = thisRigidbody->velocity;
    if (isOnGround) velocity = {};
    if (!footing.isFound) return;
    const float speedToGround = std::max(0.f, footing.gap) / Time::FixedDelta();
    velocity.y = std::max(velocity.y, -speedToGround);
}
