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
constexpr float kPace = 0.75f; // the dash is so much slower and longer than its numbers
constexpr float kLinesAlpha = 0.7f, kLinesSize = 2.487817f, kLinesSizeCrouched = 2;
constexpr float kGap = 3.5f;                                       // units: a gap so wide is dashed across
constexpr float kGapDepth = 3, kEdgeDepth = 2;                     // how far down the other side and the edge may lie
constexpr float kBridgeTime = 0.1f;                                // seconds more, as often as it takes
constexpr float kStretch = 4.3f, kShrink = 8, kMostStretch = 1.5f; // of the air behind the hero
constexpr float kWallSoundOnce = 99991;                            // seconds: until the hero has moved again
}

void HeroMovement::StartDash() {
    if (!isOnGround && wasWallAssistUsed) return;
    if (!isDashing) HeroStats::IncrementStat(StatsNames::DashesUsed, 1);
    if (soundDash) soundDash->Play();
    SetOnUpperBody("Sprinting", true);
    anim->SetFloat("MoveAnimationSpeedModifier", moveAnimationSpeedModifierWhileDash);
    ResetDashTime();
    isDashing = true;
    ++isDashingAllowed;
    dashDirectionNow = dashDirection;
    ShowSpeedLines(dashAdd, true);
    if (dashAdd) {
        dashAdd->SetLocalScale({float(dashDirectionNow) * kLinesSize, isCrouching ? kLinesSizeCrouched : kLinesSize,
                                dashAdd->LocalScale().z});
    }
    if (!isOnGround) {
        anim->SetTrigger("AirDash");
        upperBodyAnimator->SetTrigger("AirDash");
        SetOnUpperBody("Sprinting", false);
    }
    const float all = dashTimeLeft;
    DashPlayer();
    dashTimeLeft = all; // no step has been made yet
}

void HeroMovement::ResetDashTime() {
    dashTimeLeft = dashTime * (1 + (*inventory)[Modifier::DashTime] / 100);
}

void HeroMovement::DashPlayer() {
    dashDistortionScaling += Time::FixedDelta();
    Vec2& velocity = thisRigidbody->velocity;
    if (dashTimeLeft > 0 && !wasWallAssistUsed) {
        // The last step is as long as the time that is left: so the way is the same at any frame rate.
        const float spent = kPace * Time::FixedDelta(), part = std::min(1.f, dashTimeLeft / spent);
        dashTimeLeft -= spent;
        // On the ground a dash goes up and down with the hills.
        const bool isLevel = !movingUpBlockedOnSmallPlatform && (!isOnGround || IsTakingOff());
        velocity = {dashSpeed * kPace * bulletTimeModifier * float(dashDirectionNow) * part, isLevel ? 0 : velocity.y};
    }
    if (dashTimeLeft < kBridgeTime && HasMoved() && IsOverGap()) {
        dashTimeLeft = kBridgeTime;
        return;
    }
    if (dashTimeLeft <= 0) StopDash();
}

// Returns true with ground a little ahead, and none under the foot that leads.
bool HeroMovement::IsOverGap() const {
    const Vec2 center = playerCenter->Position(), way{float(dashDirectionNow), 0};
    const LayerMask ground = oneWayMask | kWalls;
    if (Physics::Ray(center, way, kGap, ground)) return false;
    if (!Physics::Ray(center + way * kGap, {0, -1}, kGapDepth, ground)) return false;
    const Ref<SceneObject>& lead = groundCheckPoints.at(dashDirectionNow > 0 ? 2 : 1);
    return !Physics::Ray(lead->Position(), {0, -1}, kEdgeDepth, ground);
}

void HeroMovement::StopDash() {
    SetOnUpperBody("Sprinting", false);
    ShowSpeedLines(dashAdd, false);
    if (dashAnimator) dashAnimator->SetBool("Visible", false);
    if (anim) anim->SetFloat("MoveAnimationSpeedModifier", 1);
    isDashing = false;
    if (isOnGround) isDashingAllowed = 0;
}

void HeroMovement::ShowSpeedLines(const Ref<SceneObject>& lines, bool isShown) {
    if (lines) lines->GetComponent<SpriteRenderer>()->materialColor.a = isShown ? kLinesAlpha : 0;
}

void HeroMovement::UpdateDashMotion() {
    if (isDashing && isOnGround && userControl->wasDashInput) ResetDashTime(); // up to the very edge
    if (isDashing) DashPlayer();
    if (!isDashing || isBlockedByWallTime != 0) dashDistortionScaling = 0;
    ScaleDashDistortion();
}

void HeroMovement::ScaleDashDistortion() {
    for (const Ref<SceneObject>& air : dashDistortScaledObjects) {
        const float shrunk = air->LocalScale().x - kShrink * Time::FixedDelta();
        air->SetLocalScale({std::clamp(std::max(kStretch * dashDistortionScaling, shrunk), 0.f, kMostStretch), 1, 1});
    }
}

void HeroMovement::ShowDash(bool isMoving) {
    if (!isDashing || isMoving) {
        ShowDashPose("AirDash_Front", "AirDash_Back", isDashing && !isOnGround);
        ShowDashPose("CrouchDash_Front", "CrouchDash_Back", isDashing && isCrouching);
    }
    if (!isDashing) return;
    if (!isMoving) { // a wall is in the way, or it has only just begun
        if (dashAnimator) dashAnimator->SetBool("Visible", false);
        if (wallHitSoundTimer > 0 || !wasDashing) return;
        if (soundWallHit) soundWallHit->Play();
        wallHitSoundTimer = kWallSoundOnce;
        return;
    }
    wallHitSoundTimer = 0;
    if (dashAnimator) {
        dashAnimator->SetBool("Visible", true);
        Vec3 scale = dashAnimator->Object().LocalScale();
        scale.x = float(dashDirectionNow);
        dashAnimator->Object().SetLocalScale(scale);
    }
    SetUnlessStriking("Move", true);
    if (isOnGround) return;
    const bool isStriking = playerWeaponController->isAttackingMelee;
    for (const Ref<Animator>& figure : {anim, isStriking ? anim : upperBodyAnimator})
        if (!figure->IsIn("AirDash_Front") && !figure->IsIn("AirDash_Back")) figure->SetTrigger("AirDash");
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
