#include "hero/figure/arm_rotation.h"

#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "common/search.h"
#include "coop/torvex_multiplayer.h"
#include "engine/animation/animator.h"
#include "hero/crosshair.h"
#include "hero/figure/animated_rotation.h"
#include "hero/platformer_2d_user_control.h"
#include "hero/platformer_character_2d.h"

namespace {
constexpr float kDroop = -0.02f;   // of an arm that has nothing to do
constexpr float kRelaxTime = 0.3f; // of the aiming pose's length
constexpr int kArmLayer = 3, kSecondGunLayer = 2;
}

void ArmRotation::Created() {
    GetCharacter();
    if (!animatedRotation) return;
    const bool isSecondGun = animatedRotation->rotationStateName == "Player05_DW_ArmRotation";
    animatedRotation->animationLayer = isSecondGun ? kSecondGunLayer : kArmLayer;
}

void ArmRotation::GetCharacter() {
    character = GetComponentInParent<PlatformerCharacter2D>(kInactiveToo);
    if (!character) return;
    playerWeaponController = character->GetComponent<PlayerWeaponController>();
    upperBody = CommonTools::FindInHierarchy(Ref<SceneObject>(character->Object()), "UpperBody");
}

void ArmRotation::GetFirePoint() {
    if (firePoint) return;
    if (Ref<Firearm> gun = GetComponentInChildren<Firearm>()) firePoint = gun->firePoint;
    if (!firePoint && playerWeaponController && !playerWeaponController->firePoints.empty())
        firePoint = playerWeaponController->firePoints[0];
}

void ArmRotation::LateUpdate() {
    if (!firePoint) GetFirePoint();
    if (!character) GetCharacter();
    if (!character || !character->userControl || !firePoint || !character->isInControl ||
        !character->IsActiveAndEnabled())
        return;
    crosshair = character->crosshair;
    Vec2 aim = FindAim().Unit();
    Platformer2DUserControl::PlayerInput& shared = character->userControl->playerInput;
    if (character->isLocalPlayer) {
        const bool isWaiting = shared.isAimOfThrow && TorvexMultiplayer::Get()->isOnlineMultiplayer;
        if (!isWaiting) shared.aimDirection = aim;
    } else {
        aim = shared.aimDirection;
        if ((character->facingRight ? aim.x : -aim.x) < 0) character->Flip();
    }
    Point(aim);
}

Vec2 ArmRotation::FindAim() const {
    const float facing = character->facingRight ? 1.f : -1.f;
    if (disableAnimatedRotationWhenIdle && !playerWeaponController->wasInCombatRecently()) return {facing, kDroop};
    if (crosshair->UsesPad()) return crosshair->LastPadInput();
    return AimAt(crosshair->Position(), Position(), firePoint->Position(), character->playerCenter->Position(), facing);
}

Vec2 ArmRotation::AimAt(Vec2 target, Vec2 shoulder, Vec2 muzzle, Vec2 middle, float facing) {
    const Vec2 fromArm = Lerp(target - shoulder, target - muzzle, ((shoulder - target).Length() - 5) / 2).Unit();
    const float far = std::clamp((middle - target).Length() - 2, 0.f, 1.f);
    Vec2 aim = Lerp((target - middle).Unit(), fromArm, far);
    if (far < 1 && aim.x * facing < 0) aim.x = 0;
    return aim;
}

void ArmRotation::Point(Vec2 aim) {
    if (!upperBody || !upperBody->IsActive())
        upperBody = CommonTools::FindInHierarchy(Ref<SceneObject>(character->Object()), "UpperBody", false, true);
    if (!animatedRotation || !upperBody) return;
    const float side = character->anim->Object().WorldScale().x < 0 ? -1.f : 1.f;
    const float lean = upperBody->WorldRotation().Signed() * side;
    animatedRotation->targetAngle = Rotation(aim.Angle() * side - lean);
    if (disableAnimatedRotationWhenIdle) animatedRotation->SetEnabled(playerWeaponController->wasInCombatRecently());
    animatedRotation->forceAnimatorUpdate = lean != 0 || previousUpperBodyRotation != 0;
    previousUpperBodyRotation = lean;
    animatedRotation->animator->SetInt(
        "HandHolding", playerWeaponController->firearms.empty() ? 1 : playerWeaponController->firearms[0]->handHolding);
    if (animatedRotation->IsEnabled())
        animatedRotation->ShowPose();
    else
        Relax();
    animatedRotation->animator->Advance(0); // the pose of this frame is the one that is drawn
}

void ArmRotation::Relax() {
    Animator& figure = *animatedRotation->animator;
    const int layer = animatedRotation->animationLayer;
    if (!figure.IsIn(animatedRotation->rotationStateName, layer) || figure.InTransition(layer)) return;
    animatedRotation->ShowPose(); // the hero may have turned round in this frame
    figure.CrossFade(figure.GetInt("HandHolding") == Firearm::kTwoHands ? "Carry" : "Idle",
                     kRelaxTime * figure.State(layer).length, layer);
}
COMPONENT(ArmRotation)
