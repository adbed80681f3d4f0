// A short burst forward; on the ground it lasts as long as the button is held.
#include "combat/player_weapon_controller.h"
#include "core/profile/hero_stats.h"
#include "engine/animation/animator.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/physics/body.h"
#include "engine/render/sprite_renderer.h"
#include "engine/time.h"
#include "hero/movement/hero_movement.h"
#include "hero/platformer_2d_user_control.h"
#include "npcs/inventory.h"

namespace {
constexpr float kDashPace = 0.75f; // the dash is so much slower and longer than its numbers
constexpr float kLinesAlpha = 0.7f, kLinesSize = 2.487817f, kLinesSizeCrouched = 2;
constexpr float kGap = 3.5f;                          // units: a gap so wide is dashed across
constexpr float kGapDepth = 3, kEdgeDepth = 2;        // how far down the other side and the edge may lie
constexpr float kBridgeTime = 0.1f;                   // seconds more, as often as it takes
constexpr float kStretch = 4.3f, kMostStretch = 1.5f; // of the air behind the hero
constexpr float kShrink = 16, kShrinkOfDead = 8;      // each second, when he has stopped
constexpr float kWallSoundPause = 99991;              // seconds: in fact until the hero has moved again
}

// Begins a dash; one that is running begins anew. Whoever is being helped up a wall can't begin one in the air, and on
// the ground keeps the speed of that help.
void HeroMovement::StartDash() {
    if (IsOnWayUpWall() && !isOnGround) return;
    if (!isDashing) HeroStats::IncrementStat(StatsNames::DashesUsed, 1);
    isDashing = true;
    CountDash();                      // only a few are allowed until he lands
    dashDirectionNow = dashDirection; // he may turn during the dash, but it goes on that way
    ResetDashTime();
    ShowDashStart();
    if (!IsOnWayUpWall()) SetDashSpeed(); // now, and not only in the next fixed step, so that he reacts at once
}

void HeroMovement::ShowDashStart() {
    if (soundDash) soundDash->Play();
    if (dashAdd) ShowDashLines();
    dashDistortionScaling += Time::FixedDelta(); // its first seconds, by which StretchAirBehind shows it at once
    ShowDashOnFigure();
}

// On the ground the hero runs faster, and in the air he stretches out.
void HeroMovement::ShowDashOnFigure() {
    anim->SetFloat("MoveAnimationSpeedModifier", moveAnimationSpeedModifierWhileDash);
    SetOnUpperBody("Sprinting", isOnGround);
    if (isOnGround) return;
    anim->SetTrigger("AirDash");
    upperBodyAnimator->SetTrigger("AirDash");
}

// Shows the speed lines behind the hero, which are lower when he crouches.
void HeroMovement::ShowDashLines() {
    ShowSpeedLines(dashAdd, true);
    const float height = isCrouching ? kLinesSizeCrouched : kLinesSize;
    dashAdd->SetLocalScale({float(dashDirectionNow) * kLinesSize, height, dashAdd->LocalScale().z});
}

void HeroMovement::ResetDashTime() {
    dashTimeLeft = dashTime * (1 + (*inventory)[Modifier::DashTime] / 100);
}

// Makes a fixed step of the dash, and ends it when its time is over. While the hero is helped up a wall, that time
// stands still, until ContinueWallAssist ends the dash.
void HeroMovement::DashPlayer() {
    if (dashTimeLeft > 0 && !IsOnWayUpWall()) {
        SetDashSpeed(); // first, because the time of this step still counts as left
        dashTimeLeft -= DashTimeOfStep();
    }
    ProlongDashOverGap();
    if (dashTimeLeft <= 0) StopDash();
}

// A dash that would end over a gap goes on to the other side.
void HeroMovement::ProlongDashOverGap() {
    const bool isAboutToEnd = dashTimeLeft < kBridgeTime;
    if (isAboutToEnd && HasMoved() && IsOverGap()) dashTimeLeft = kBridgeTime;
}

// Returns how much of the dash's time a fixed step takes.
float HeroMovement::DashTimeOfStep() {
    return kDashPace * Time::FixedDelta();
}

// Sets the speed for the next fixed step of the dash. In the air it leads straight ahead, and on the ground up and down
// the hills.
void HeroMovement::SetDashSpeed() {
    const bool isInAir = !isOnGround || IsTakingOff();
    if (isInAir && !IsHoppingOverStep()) thisRigidbody->velocity.y = 0;
    // The dash may end in the middle of this step. It is as long at any frame rate, because only that share counts.
    const float shareOfStep = std::min(1.f, dashTimeLeft / DashTimeOfStep());
    thisRigidbody->velocity.x = dashSpeed * kDashPace * bulletTimeModifier * float(dashDirectionNow) * shareOfStep;
}

// Returns whether the hero is at a gap that a dash can cross: there is no ground under the foot that leads, but some a
// little ahead.
bool HeroMovement::IsOverGap() const {
    const Vec2 center = playerCenter->Position(), way{float(dashDirectionNow), 0};
    const LayerMask ground = oneWayMask | kWalls;
    const bool isWallAhead = bool(Physics::Ray(center, way, kGap, ground));
    if (isWallAhead) return false;
    const bool hasOtherSide = bool(Physics::Ray(center + way * kGap, {0, -1}, kGapDepth, ground));
    if (!hasOtherSide) return false;
    return !Physics::Ray(LeadingFoot(), {0, -1}, kEdgeDepth, ground);
}

// Returns which side of the hero's feet is ahead in his dash.
Vec2 HeroMovement::LeadingFoot() const {
    constexpr size_t kLeft = 1, kRight = 2; // as FindGroundCheckPoints has listed them
    return groundCheckPoints.at(dashDirectionNow > 0 ? kRight : kLeft)->Position();
}

// From now on Run sets the hero's speed again.
void HeroMovement::StopDash() {
    SetOnUpperBody("Sprinting", false);
    ShowSpeedLines(dashAdd, false);
    if (dashAnimator) dashAnimator->SetBool("Visible", false);
    if (anim) anim->SetFloat("MoveAnimationSpeedModifier", 1);
    isDashing = false;
    if (isOnGround) RenewDashes();
}

// Shows the lines of a dash or a stomp.
void HeroMovement::ShowSpeedLines(const Ref<SceneObject>& lines, bool isShown) {
    if (lines) lines->GetComponent<SpriteRenderer>()->materialColor.a = isShown ? kLinesAlpha : 0;
}

// Lets a dash go on, and the air behind the hero with it. Called in every fixed step, also while there is no dash.
void HeroMovement::UpdateDashMotion() {
    const bool isHeldOnGround = isDashing && isOnGround && userControl->wasDashInput;
    if (isHeldOnGround) ResetDashTime(); // so it lasts as long as the button is held
    if (isDashing) DashPlayer();
    CountSecondsOfDash();
    StretchAirBehind();
}

// Counts in `dashDistortionScaling` for how many seconds the hero has been dashing without a wall in his way.
void HeroMovement::CountSecondsOfDash() {
    const bool isAtWall = isBlockedByWallTime > 0;
    if (isDashing && !isAtWall)
        dashDistortionScaling += Time::FixedDelta();
    else
        dashDistortionScaling = 0;
}

// Distorts the air behind the hero, the farther the longer he has been dashing. When he stops, it shrinks little by
// little.
void HeroMovement::StretchAirBehind() {
    const float stretched = kStretch * dashDistortionScaling; // the seconds of the dash
    const float shrinking = (isDead ? kShrinkOfDead : kShrink) * Time::FixedDelta();
    for (const Ref<SceneObject>& air : dashDistortScaledObjects) {
        const float shrunk = air->LocalScale().x - shrinking;
        const float length = std::clamp(std::max(stretched, shrunk), 0.f, kMostStretch);
        air->SetLocalScale({length, 1, 1});
    }
}

// Called in every fixed step. Shows a dash, or takes its poses back when there is none.
void HeroMovement::ShowDash(bool isMoving) {
    for (const Ref<Animator>& figure : {anim, upperBodyAnimator})
        figure->ResetTrigger("AirDash"); // of StartDash: ShowMovingDash sets it again, but not before a wall
    const bool isStuck = isDashing && !isMoving;
    if (isStuck) return ShowDashAgainstWall();
    ShowDashPose("AirDash_Front", "AirDash_Back", isDashing && !isOnGround);
    ShowDashPose("CrouchDash_Front", "CrouchDash_Back", isDashing && isCrouching);
    if (isDashing) ShowMovingDash();
}

// Hides the lines of the dash, but leaves the hero in his pose. The blow is heard once, until he has moved on.
void HeroMovement::ShowDashAgainstWall() {
    if (dashAnimator) dashAnimator->SetBool("Visible", false);
    wallHitSoundTimer -= Time::FixedDelta();
    const bool hasOnlyBegun = !wasDashing; // in this step, so that he can't have moved yet
    if (hasOnlyBegun || wallHitSoundTimer > 0) return;
    if (soundWallHit) soundWallHit->Play();
    wallHitSoundTimer = kWallSoundPause;
}

// Shows the lines of the dash, mirrored when it goes to the left.
void HeroMovement::ShowDashOverlay() {
    dashAnimator->SetBool("Visible", true);
    Vec3 scale = dashAnimator->Object().LocalScale();
    scale.x = float(dashDirectionNow);
    dashAnimator->Object().SetLocalScale(scale);
}

// Called in each fixed step in which a dash gets on. Shows its lines, and the pose of a run or of a flight.
void HeroMovement::ShowMovingDash() {
    wallHitSoundTimer = 0; // the next wall is heard again
    if (dashAnimator) ShowDashOverlay();
    SetUnlessStriking("Move", true);
    if (isOnGround) return;
    StartAirDash(*anim);
    if (!playerWeaponController->isAttackingMelee) StartAirDash(*upperBodyAnimator);
}

void HeroMovement::StartAirDash(Animator& figure) {
    const bool isShown = figure.IsIn("AirDash_Front") || figure.IsIn("AirDash_Back");
    if (!isShown) figure.SetTrigger("AirDash");
}

// Shows the dash as forward or backward, seen from where the hero looks.
void HeroMovement::ShowDashPose(AnimatorName front, AnimatorName back, bool isShown) {
    const bool isForward = (dashDirectionNow > 0) == facingRight;
    SetUnlessStriking(front, isShown && isForward);
    SetUnlessStriking(back, isShown && !isForward);
}

// A blow is not interrupted by what the legs do.
void HeroMovement::SetUnlessStriking(AnimatorName flag, bool value) {
    anim->SetBool(flag, value);
    if (!value || !playerWeaponController->isAttackingMelee) SetOnUpperBody(flag, value);
}
