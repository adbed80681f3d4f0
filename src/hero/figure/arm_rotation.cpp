#include "hero/figure/arm_rotation.h"

#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "common/search.h"
#include "coop/torvex_multiplayer.h"
#include "engine/animation/animator.h"
#include "hero/aim_assist.h"
#include "hero/crosshair.h"
#include "hero/figure/animated_rotation.h"
#include "hero/platformer_2d_user_control.h"
#include "hero/platformer_character_2d.h"

namespace {
constexpr float kDroop = -0.02f;   // of an arm that has nothing to do
constexpr float kRelaxTime = 0.3f; // of the aiming pose's length
constexpr int kArmLayer = 3, kSecondGunLayer = 2;
constexpr aim_assist::Change kShoulderToMuzzle{5, 7}, kMiddleToArm{2, 3};

Ref<SceneObject> FindShownUpperBody(const PlatformerCharacter2D& hero) {
    return CommonTools::FindInHierarchy(Ref<SceneObject>(hero.Object()), "UpperBody", /*containsName=*/false,
                                        /*activeOnly=*/true);
}
}

void ArmRotation::Created() {
    GetCharacter();
    if (!animatedRotation) return;
    const bool isSecondGun = animatedRotation->rotationStateName == "Player05_DW_ArmRotation";
    animatedRotation->animationLayer = isSecondGun ? kSecondGunLayer : kArmLayer;
}

// Finds the hero whose arm this is, and what else it needs of him.
void ArmRotation::GetCharacter() {
    character = GetComponentInParent<PlatformerCharacter2D>(kInactiveToo);
    if (!character) return;
    playerWeaponController = character->GetComponent<PlayerWeaponController>();
    upperBody = CommonTools::FindInHierarchy(Ref<SceneObject>(character->Object()), "UpperBody");
}

// The arm aims past the muzzle of its own gun, or else of the gun in hand.
void ArmRotation::GetFirePoint() {
    if (firePoint) return;
    if (Ref<Firearm> gun = GetComponentInChildren<Firearm>()) firePoint = gun->firePoint;
    if (!firePoint && playerWeaponController && !playerWeaponController->firePoints.empty())
        firePoint = playerWeaponController->firePoints[0];
}

// Runs after the animators, which pose the rest of the figure.
void ArmRotation::LateUpdate() {
    if (!firePoint) GetFirePoint();
    if (!character) GetCharacter();
    if (!CanAim()) return;
    crosshair = character->crosshair;
    if (character->isLocalPlayer) {
        const Vec2 aim = FindAim().Unit();
        ShareAim(aim);
        Point(aim);
    } else {
        Point(TakeSharedAim());
    }
}

bool ArmRotation::CanAim() const {
    return character && character->userControl && firePoint && character->isInControl &&
           character->IsActiveAndEnabled();
}

// Notes the aim for the other device. One that belongs to a throw stays until it has been sent.
void ArmRotation::ShareAim(Vec2 aim) {
    Platformer2DUserControl::PlayerInput& shared = character->userControl->playerInput;
    const bool isThrowWaiting = shared.isAimOfThrow && TorvexMultiplayer::Get()->isOnlineMultiplayer;
    if (!isThrowWaiting) shared.aimDirection = aim;
}

// Returns the aim that the other device has sent, and turns the hero to that side.
Vec2 ArmRotation::TakeSharedAim() {
    const Vec2 aim = character->userControl->playerInput.aimDirection;
    const bool isBehind = (character->facingRight ? aim.x : -aim.x) < 0;
    if (isBehind) character->Flip();
    return aim;
}

// Returns where the player aims. A hero who hasn't fought for a while lets his arm hang ahead.
Vec2 ArmRotation::FindAim() const {
    const float facing = character->facingRight ? 1.f : -1.f;
    const bool isArmHanging = disableAnimatedRotationWhenIdle && !playerWeaponController->wasInCombatRecently();
    if (isArmHanging) return {facing, kDroop};
    if (crosshair->UsesPad()) return crosshair->LastPadInput();
    return AimAt(crosshair->Position(), Position(), firePoint->Position(), character->playerCenter->Position(), facing);
}

// Returns the aim for a mouse at `target`. Far away it goes from the muzzle through the mouse. The muzzle would swing
// about a mouse that is near, so there the way from the shoulder counts, and right at the hero that from his middle.
Vec2 ArmRotation::AimAt(Vec2 target, Vec2 shoulder, Vec2 muzzle, Vec2 middle, float facing) {
    using aim_assist::ChooseByDistance; // which lets one way turn into the other little by little
    const Vec2 fromShoulder = target - shoulder, fromMuzzle = target - muzzle, fromMiddle = target - middle;
    const Vec2 ofArm = ChooseByDistance(fromShoulder.Length(), kShoulderToMuzzle, fromShoulder, fromMuzzle).Unit();
    Vec2 aim = ChooseByDistance(fromMiddle.Length(), kMiddleToArm, fromMiddle.Unit(), ofArm);

    const bool isAtHero = fromMiddle.Length() < kMiddleToArm.ends;
    const bool isBehindHim = aim.x * facing < 0;
    if (isAtHero && isBehindHim) aim.x = 0; // straight up or down, because the arm doesn't bend backward
    return aim;
}

// Shows the arm in the direction of the aim, whatever the body does.
void ArmRotation::Point(Vec2 aim) {
    const bool isOfHiddenFigure = !upperBody || !upperBody->IsActive();
    if (isOfHiddenFigure) upperBody = FindShownUpperBody(*character);
    if (!animatedRotation || !upperBody) return;
    SetAngle(aim);
    ShowArm();
}

// The arm hangs on the upper body, so what the body leans is taken off the angle.
void ArmRotation::SetAngle(Vec2 aim) {
    const bool isMirrored = character->anim->Object().WorldScale().x < 0;
    const float side = isMirrored ? -1.f : 1.f; // below a mirrored figure angles have the other sign
    const float lean = upperBody->WorldRotation().Signed() * side;
    animatedRotation->targetAngle = Rotation(aim.Angle() * side - lean);
    animatedRotation->forceAnimatorUpdate = lean != 0 || previousUpperBodyRotation != 0;
    previousUpperBodyRotation = lean;
}

// Shows the arm as it aims, with the hands as the gun needs them. Without a fight it hangs down.
void ArmRotation::ShowArm() {
    Animator& figure = *animatedRotation->animator;
    const auto& guns = playerWeaponController->firearms;
    figure.SetInt("HandHolding", guns.empty() ? Firearm::kOneHand : guns[0]->handHolding);
    if (disableAnimatedRotationWhenIdle) animatedRotation->SetEnabled(playerWeaponController->wasInCombatRecently());
    if (animatedRotation->IsEnabled())
        animatedRotation->ShowPose();
    else
        Relax();
    figure.Advance(0); // the pose of this frame is the one that is drawn
}

// Lowers the arm slowly, once, when the hero stops aiming.
void ArmRotation::Relax() {
    Animator& figure = *animatedRotation->animator;
    const int layer = animatedRotation->animationLayer;
    const bool isStillAiming = figure.IsIn(animatedRotation->rotationStateName, layer) && !figure.InTransition(layer);
    if (!isStillAiming) return;
    animatedRotation->ShowPose(); // the hero may have turned round in this frame
    const bool holdsWithBothHands = figure.GetInt("HandHolding") == Firearm::kTwoHands;
    const float seconds = kRelaxTime * figure.State(layer).length;
    figure.CrossFade(holdsWithBothHands ? "Carry" : "Idle", seconds, layer);
}
COMPONENT(ArmRotation)
