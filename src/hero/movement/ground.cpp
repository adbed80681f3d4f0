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
constexpr float kStickTo = 0.8f;      // below the feet: the ground may fall away so much in a step before it is left
constexpr float kSteepest = 0.5f;     // height of a normal: less is a wall
constexpr float kTakesOff = 3;        // units a second away from the ground: less is a bump on the way
constexpr float kStands = 0.1f;       // units above the ground that are as good as none, also on a slope
constexpr float kStandsLevel = 0.02f; // on level ground, so that every jump begins at the same height
constexpr float kLevel = 0.05f;       // width of a normal: less is no slope
}

void HeroMovement::FindGround() {
    footing = FindFooting();
    if (footing.gap > -kStands) standsOn = footing.ground; // else it is pressed into that, or runs under a floor
    // Whoever stood on the ground also follows it where it falls away.
    const bool isThere = IsGroundBelow() || (isOnGround && footing.isFound && !IsTakingOff());
    if (!isThere) {
        isOnGround = false;
    } else if (!IsTakingOff()) {
        if (!isOnGround) EndFlight(); // here, as the landing may be over by the end of the frame, or come with a press
        isOnGround = true;
        didActuallyJump = false;
        lastUserJumpHeight = kNowhere;
    }
}

void HeroMovement::EndFlight() {
    HeroStats::CleanStatValue(StatsNames::AirKills);
    jumpCountNow = isDashingAllowed = 0;
}

// Whoever runs up a slope and over its top rises without leaving the ground.
bool HeroMovement::IsTakingOff() const {
    const Vec2 velocity = thisRigidbody->velocity;
    return velocity.Dot(footing.normal) > kTakesOff && velocity.y > climbSpeed + kTakesOff;
}

// A floor that lets the hero through is none.
bool HeroMovement::IsGroundBelow() const {
    const Vec2 feet = groundCheckPoints.at(0)->Position();
    auto holds = [&](const Ref<Collider>& ground) { return !thisCollider->Ignores(*ground); };
    Ref<Collider> touched[8];
    const int count = Physics::InCircle(feet, groundedRadius, whatIsGround, touched);
    if (std::any_of(touched, touched + count, holds)) return true;
    for (float side : {-1.f, 1.f}) {
        const Vec2 from = feet + Vec2(side * (initColliderSize.x / 2 + 0.03f), 0.05f);
        const RayHit hit = Physics::Ray(from, {0, -1}, 0.05f + kRestGap, whatIsGround);
        if (hit && hit.distance > 0 && holds(hit.collider)) return true;
    }
    // A post or the crest of a hill may carry the box between those three places.
    const Vec2 soles = {initColliderSize.x - 2 * kBesideWall, kRestGap};
    const int below = Physics::InBox(feet - Vec2(0, kRestGap / 2), soles, whatIsGround, touched);
    return std::any_of(touched, touched + below, holds);
}

// The box stands on what is highest below it: on a slope that is under one of its corners.
HeroMovement::Footing HeroMovement::FindFooting() const {
    Footing best;
    const Vec2 feet = Position();
    for (float side : {0.f, -0.98f, 0.98f}) {
        RayHit hits[8];
        const int count = Physics::RayAll(feet + Vec2(side * initColliderSize.x / 2, kKnee), {0, -1}, kKnee + kStickTo,
                                          whatIsGround, hits);
        for (const RayHit& hit : std::span(hits, size_t(count))) {
            if (hit.distance == 0 || hit.normal.y < kSteepest || thisCollider->Ignores(*hit.collider)) continue;
            if (!best.isFound || hit.distance - kKnee < best.gap)
                best = {true, hit.normal, hit.distance - kKnee, hit.collider};
            break;
        }
    }
    if (const float ramp = isOnGround ? FindStepAhead() : kNowhere; ramp > (best.isFound ? -best.gap : 0))
        best = {true, {0, 1}, -ramp, {}};
    return best;
}

// A low step is run over as if a ramp led up to it. Returns how high the hero will be on that ramp after this step; a
// number far below 0 means that there is none.
float HeroMovement::FindStepAhead() const {
    constexpr float kEvery = 0.2f; // units between two looks
    const float running = thisRigidbody->velocity.x, side = std::copysign(1.f, running);
    float height = kNowhere;
    if (std::abs(running) < 1) return height;
    const Vec2 corner = Vec2(Position()) + Vec2(side * initColliderSize.x / 2 + running * Time::FixedDelta(), 0);
    for (float ahead = 0; ahead < singleStepJumpHeight + kEvery; ahead += kEvery) {
        const Vec2 from = corner + Vec2(side * ahead, singleStepJumpHeight);
        const RayHit top = Physics::Ray(from, {0, -1}, singleStepJumpHeight, kWalls);
        if (top && top.distance == 0) break; // a wall
        if (top && top.normal.y > kSteepest)
            height = std::max(height, top.point.y - Position().y - std::max(0.f, ahead - kEvery));
    }
    return height;
}

// Without this the hero would hop down every slope, and slide down it while it stands.
bool HeroMovement::FollowGround() {
    const bool isFree = isStomping || wasWallAssistUsed || movingUpBlockedOnSmallPlatform ||
                        oneWayPlatformFallingTime > 0 || IsTakingOff();
    climbSpeed = 0;
    Vec2& velocity = thisRigidbody->velocity;
    if (isStomping) { // it ends where it comes down, and doesn't glance off a slope
        if (isOnGround) velocity = {};
        if (footing.isFound) velocity.y = std::max(velocity.y, -std::max(0.f, footing.gap) / Time::FixedDelta());
    }
    if (!isOnGround || !footing.isFound || isFree) return false;
    const float hovers = std::abs(footing.normal.x) < kLevel ? kStandsLevel : kStands;
    const float away = footing.gap > hovers || footing.gap < -kStands ? footing.gap / Time::FixedDelta() : 0;
    climbSpeed = -footing.normal.x / footing.normal.y * velocity.x - std::clamp(away, -kStepSpeed, kStepSpeed);
    velocity.y = climbSpeed + Physics::kGravity * thisRigidbody->gravityScale * Time::FixedDelta();
    return true;
}
