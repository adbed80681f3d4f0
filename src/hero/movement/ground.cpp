// What a hero stands on, up and down slopes and low steps.
#include "core/profile/hero_stats.h"
#include "engine/physics/body.h"
#include "engine/time.h"
#include "hero/movement/hero_movement.h"

namespace {
constexpr float kRestGap = 0.07f;     // bodies rest up to this far above the ground
constexpr float kBesideBox = 0.03f;   // outside the box: there ground is looked for on both sides
constexpr float kBesideWall = 0.04f;  // so far inside the box nothing steep reaches below the feet
constexpr float kNearCorner = 0.98f;  // of the way from the middle of the box to its side
constexpr float kAnkle = 0.05f;       // above the feet
constexpr float kKnee = 0.6f;         // above the feet: from there the ground is looked for
constexpr float kStepSpeed = 24;      // units a second, up and down small steps
constexpr float kFollowedDown = 0.8f; // below the feet: the ground may fall away so much in a step before it is left
constexpr float kWallNormal = 0.5f;   // height of a normal: less is a wall
constexpr float kTakeOffSpeed = 3;    // units a second away from the ground: less is a bump on the way
constexpr float kStandingGap = 0.1f;  // units above the ground that are as good as none, also on a slope
constexpr float kLevelStandingGap = 0.02f; // on level ground, so that every jump begins at the same height
constexpr float kLevelNormal = 0.05f;      // width of a normal: less is no slope
constexpr float kBetweenLooks = 0.2f;      // units between two places where a low step ahead is looked for
}

// Finds out whether the hero stands on the ground, and on what.
void HeroMovement::UpdateGround() {
    UpdateFooting();
    const bool followsGround = isOnGround && footing.isFound; // also where it falls away
    if (IsTakingOff())
        isOnGround = isOnGround && IsGroundBelow(); // until his feet are clear of it
    else if (followsGround || IsGroundBelow())
        StandOnGround();
    else
        isOnGround = false;
}

// Finds what is below the hero's feet, on which IsTakingOff and his next step depend.
void HeroMovement::UpdateFooting() {
    footing = FindFooting();
    const bool isInsideGround = footing.gap <= -kStandingGap; // pressed into it, or running under a floor
    if (!isInsideGround) standsOn = footing.ground;
}

void HeroMovement::StandOnGround() {
    const bool hasJustLanded = !isOnGround;
    if (hasJustLanded) EndFlight(); // at once: by the end of the frame he may be in the air again
    isOnGround = true;
    didActuallyJump = false;
    lastUserJumpHeight = kNowhere;
}

// Gives back what the hero has once in the air.
void HeroMovement::EndFlight() {
    HeroStats::CleanStatValue(StatsNames::AirKills);
    jumpCountNow = 0;
    RenewDashes();
}

// Returns whether the hero leaves the ground by his speed. Whoever runs up a slope and over its top doesn't.
bool HeroMovement::IsTakingOff() const {
    const Vec2 velocity = thisRigidbody->velocity;
    const bool risesFromGround = velocity.Dot(footing.normal) > kTakeOffSpeed;
    const bool risesFasterThanSlope = velocity.y > climbSpeed + kTakeOffSpeed;
    return risesFromGround && risesFasterThanSlope;
}

// Returns true when something holds the hero right below his feet.
bool HeroMovement::IsGroundBelow() const {
    const float toSide = initColliderSize.x / 2 + kBesideBox;
    return IsGroundUnderMiddle() || IsGroundUnderSide(-toSide) || IsGroundUnderSide(toSide) || IsGroundUnderSoles();
}

bool HeroMovement::IsGroundUnderMiddle() const {
    Ref<Collider> touched[8];
    const int count = Physics::InCircle(Feet(), groundedRadius, whatIsGround, touched);
    return IsAnySolid({touched, size_t(count)});
}

// A post or the crest of a hill may carry the hero between his middle and his sides.
bool HeroMovement::IsGroundUnderSoles() const {
    Ref<Collider> touched[8];
    const Vec2 soles = {initColliderSize.x - 2 * kBesideWall, kRestGap};
    const int count = Physics::InBox(Feet() - Vec2(0, kRestGap / 2), soles, whatIsGround, touched);
    return IsAnySolid({touched, size_t(count)});
}

// Looks right below the feet, so far to the side of their middle.
bool HeroMovement::IsGroundUnderSide(float toSide) const {
    const RayHit ground = Physics::Ray(Feet() + Vec2(toSide, kAnkle), {0, -1}, kAnkle + kRestGap, whatIsGround);
    const bool isWall = ground && ground.distance == 0; // it reaches above the feet
    return ground && !isWall && !thisCollider->Ignores(*ground.collider);
}

// Returns what the hero runs or stands on: the ground below him, or the ramp that is thought to lead up to a low step
// ahead of him.
HeroMovement::Footing HeroMovement::FindFooting() const {
    const Footing ground = FindGroundBelowBox();
    if (!isOnGround) return ground;
    const Footing ramp = FindRampAhead();
    const float gapToGround = ground.isFound ? ground.gap : 0; // without ground a ramp must be above his feet
    const bool isRampHigher = ramp.isFound && ramp.gap < gapToGround;
    return isRampHigher ? ramp : ground;
}

// Returns the highest ground below the hero's box, which stands on that: on a slope it is under one of the corners.
HeroMovement::Footing HeroMovement::FindGroundBelowBox() const {
    const float toCorner = kNearCorner * initColliderSize.x / 2;
    Footing highest = FindFootingAt(0);
    for (float toSide : {-toCorner, toCorner}) {
        const Footing found = FindFootingAt(toSide);
        if (found.IsHigherThan(highest)) highest = found;
    }
    return highest;
}

// Returns the first ground from the height of the knees down, so far to the side of the hero's middle.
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

// A low step is run over as if a ramp led up to it. Returns where on that ramp the hero will be after this fixed step.
// Nothing is found without a low step ahead.
HeroMovement::Footing HeroMovement::FindRampAhead() const {
    const float running = thisRigidbody->velocity.x;
    if (std::abs(running) < 1) return {};
    const float side = std::copysign(1.f, running);
    const float toCornerAfterStep = side * initColliderSize.x / 2 + running * Time::FixedDelta();
    const float height = HeightOfRamp(Vec2(Position()) + Vec2(toCornerAfterStep, 0), side);
    if (height == kNowhere) return {};
    return {.isFound = true, .gap = -height}; // so that SpeedOntoGround leads him there
}

// Looks on that `side` of the hero for steps that he can run over, up to a wall. Returns how high above his feet the
// highest ramp to one of them is at the `corner` of his box, or kNowhere without a step.
float HeroMovement::HeightOfRamp(Vec2 corner, float side) const {
    float highestRamp = kNowhere;
    const float farthest = singleStepJumpHeight + kBetweenLooks; // the ramp to a step farther away hasn't begun here
    for (float ahead = 0; ahead < farthest; ahead += kBetweenLooks) {
        const Vec2 aboveStep = corner + Vec2(side * ahead, singleStepJumpHeight);
        const RayHit ground = Physics::Ray(aboveStep, {0, -1}, singleStepJumpHeight, kWalls);
        const bool isWall = ground && ground.distance == 0; // it is higher than a step
        if (isWall) break;
        const bool isStep = ground && ground.normal.y > kWallNormal;
        if (isStep) highestRamp = std::max(highestRamp, HeightOfRampTo(ground.point.y, ahead));
    }
    return highestRamp;
}

// Returns how high above the feet a ramp of 45 degrees begins that leads up to the top of a step so far ahead.
float HeroMovement::HeightOfRampTo(float topOfStep, float ahead) const {
    const float wayToEdge = std::max(0.f, ahead - kBetweenLooks); // which may be right behind the last look
    return topOfStep - Position().y - wayToEdge;
}

// Returns how fast a hero on foot must rise to stay on the ground. Without this he would hop down every slope, and
// slide down it while he stands.
float HeroMovement::SpeedAlongGround() const {
    return footing.ClimbSpeed(thisRigidbody->velocity.x) + SpeedOntoGround();
}

// Returns true when the hero stands or runs on the ground, and nothing leads him away from it.
bool HeroMovement::IsOnFoot() const {
    const bool standsOnGround = isOnGround && footing.isFound;
    const bool isLifted = IsOnWayUpWall() || IsHoppingOverStep() || IsTakingOff();
    return standsOnGround && !isLifted && !isStomping && !IsDropping();
}

// Returns how fast the hero must rise to stand right on the ground after this fixed step. Below 0 he must sink.
float HeroMovement::SpeedOntoGround() const {
    const bool isLevel = std::abs(footing.normal.x) < kLevelNormal;
    // On level ground he must be closer, so that every jump begins at the same height.
    const float widestGap = isLevel ? kLevelStandingGap : kStandingGap;
    const bool isCloseEnough = footing.gap <= widestGap && footing.gap >= -kStandingGap;
    if (isCloseEnough) return 0;
    return std::clamp(-footing.gap / Time::FixedDelta(), -kStepSpeed, kStepSpeed);
}

// Returns the speed that gravity adds to a fall in a fixed step.
float HeroMovement::PullOfStep() const {
    return Physics::kGravity * thisRigidbody->gravityScale * Time::FixedDelta();
}

// Called before each fixed step of a stomp, which ends where it comes down, and doesn't glance off a slope.
void HeroMovement::SlowStompAboveGround() {
    Vec2& velocity = thisRigidbody->velocity;
    if (isOnGround) velocity = {};
    if (!footing.isFound) return;
    const float speedToGround = std::max(0.f, footing.gap) / Time::FixedDelta();
    velocity.y = std::max(velocity.y, -speedToGround);
}
