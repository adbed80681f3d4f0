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

// Returns the way from the arm to the mouse. It begins at the muzzle, which would swing about a mouse that is near:
// there it begins at the shoulder. In between, one way turns into the other little by little.
Vec2 WayFromArm(Vec2 mouse, Vec2 shoulder, Vec2 muzzle) {
    const Vec2 fromShoulder = mouse - shoulder;
    return aim_assist::ChooseByDistance(fromShoulder.Length(), kShoulderToMuzzle, fromShoulder, mouse - muzzle);
}

// Right at the hero a mouse may be behind his middle. The arm doesn't bend back to it, but points up or down.
Vec2 WithoutBendingBack(Vec2 aim, float facing) {
    const bool isBehindHim = aim.x * facing < 0;
    return isBehindHim ? Vec2(0, aim.y) : aim;
}
}

// Each arm is animated on a layer of its own. That with the second gun of a pair is known by the name of its animation.
void ArmRotation::Created() {
    GetCharacter();
    if (!animatedRotation) return;
    const bool holdsSecondGun = animatedRotation->rotationStateName == "Player05_DW_ArmRotation";
    animatedRotation->animationLayer = holdsSecondGun ? kSecondGunLayer : kArmLayer;
}

// Finds the hero whose arm this is, and what else it needs of him.
void ArmRotation::GetCharacter() {
    character = GetComponentInParent<PlatformerCharacter2D>(kInactiveToo);
    if (!character) return;
    playerWeaponController = character->GetComponent<PlayerWeaponController>();
    upperBody = CommonTools::FindInHierarchy(Ref<SceneObject>(character->Object()), "UpperBody");
}

// Finds the muzzle past which the arm aims: that of the gun which it holds, or else of the first one in the hero's
// hands. When a gun is destroyed, its muzzle is gone, too, and the next one is looked for.
void ArmRotation::GetFirePoint() {
    if (firePoint) return;
    if (Ref<Firearm> gun = GetComponentInChildren<Firearm>()) firePoint = gun->firePoint;
    if (!firePoint && playerWeaponController && !playerWeaponController->firePoints.empty())
        firePoint = playerWeaponController->firePoints[0];
}

// Points the arm along the aim. Runs after the animators, which pose the figure.
void ArmRotation::LateUpdate() {
    GetFirePoint();
    if (!character) GetCharacter();
    if (!CanAim()) return;
    crosshair = character->crosshair;
    if (character->isLocalPlayer)
        FollowPlayer();
    else
        FollowFriend();
}

// Points the arm where the player aims, and notes that for the friend's device.
void ArmRotation::FollowPlayer() {
    const Vec2 aim = FindAim().Unit();
    if (!IsThrowWaiting()) character->userControl->playerInput.aimDirection = aim;
    Point(aim);
}

// Points the arm where a friend aims on his own device.
void ArmRotation::FollowFriend() {
    const Vec2 aim = character->userControl->playerInput.aimDirection;
    TurnHeroToward(aim);
    Point(aim);
}

bool ArmRotation::CanAim() const {
    return character && character->userControl && firePoint && character->isInControl &&
           character->IsActiveAndEnabled();
}

// Returns whether a throw has yet to be sent to the friend's device. Until then its aim must stay as it was noted.
bool ArmRotation::IsThrowWaiting() const {
    return character->userControl->playerInput.isAimOfThrow && TorvexMultiplayer::Get()->isOnlineMultiplayer;
}

void ArmRotation::TurnHeroToward(Vec2 aim) {
    const bool isBehindHim = (character->facingRight ? aim.x : -aim.x) < 0;
    if (isBehindHim) character->Flip();
}

// Returns where the player aims. A hero who hasn't fought for a while lets his arm hang ahead.
Vec2 ArmRotation::FindAim() const {
    const float facing = character->facingRight ? 1.f : -1.f;
    const bool isArmHanging = disableAnimatedRotationWhenIdle && !playerWeaponController->wasInCombatRecently();
    if (isArmHanging) return {facing, kDroop};
    if (crosshair->UsesPad()) return crosshair->LastPadInput();
    return AimAt(crosshair->Position(), Position(), firePoint->Position(), character->playerCenter->Position(), facing);
}

// Returns the aim for a mouse at `target`: from the arm to it, or right at the hero from the middle of his body.
Vec2 ArmRotation::AimAt(Vec2 target, Vec2 shoulder, Vec2 muzzle, Vec2 middle, float facing) {
    const Vec2 fromMiddle = target - middle, fromArm = WayFromArm(target, shoulder, muzzle);
    const float distance = fromMiddle.Length();
    const Vec2 aim = aim_assist::ChooseByDistance(distance, kMiddleToArm, fromMiddle.Unit(), fromArm.Unit());
    const bool isAtHero = distance < kMiddleToArm.ends;
    return isAtHero ? WithoutBendingBack(aim, facing) : aim;
}

// Shows the arm in the direction of the aim, whatever the body does.
void ArmRotation::Point(Vec2 aim) {
    const bool isOfHiddenFigure = !upperBody || !upperBody->IsActive();
    if (isOfHiddenFigure) upperBody = FindShownUpperBody(*character);
    if (!animatedRotation || !upperBody) return;
    SetAngle(aim);
    ShowArm();
}

// Tells the arm's animation the angle of the aim. The arm hangs on the upper body, so what the body leans is taken off.
void ArmRotation::SetAngle(Vec2 aim) {
    const float lean = AngleOnFigure(upperBody->WorldRotation().Signed());
    animatedRotation->targetAngle = Rotation(AngleOnFigure(aim.Angle()) - lean);
    const bool isOrWasLeaning = lean != 0 || previousUpperBodyRotation != 0; // which takes the arm along
    animatedRotation->forceAnimatorUpdate = isOrWasLeaning;                  // so ShowPose turns it back at once
    previousUpperBodyRotation = lean;
}

// Turns an angle of the room into one of the hero's figure. While that is mirrored, all its angles count the other way.
float ArmRotation::AngleOnFigure(float angleInRoom) const {
    const bool isMirrored = character->anim->Object().WorldScale().x < 0;
    return isMirrored ? -angleInRoom : angleInRoom;
}

// Shows the arm as it aims. Some time after a fight it is lowered. Then its rotation is switched off, which would raise
// it again in each frame.
void ArmRotation::ShowArm() {
    FitHandsToGun();
    if (disableAnimatedRotationWhenIdle) animatedRotation->SetEnabled(playerWeaponController->wasInCombatRecently());
    const bool isAiming = animatedRotation->IsEnabled();
    if (isAiming)
        animatedRotation->ShowPose();
    else
        LowerArm();
    animatedRotation->animator->Advance(0); // the pose of this frame is the one that is drawn
}

// Guns differ in how they are held: with one hand, with both, or as a pair.
void ArmRotation::FitHandsToGun() {
    const auto& guns = playerWeaponController->firearms;
    const int hands = guns.empty() ? Firearm::kOneHand : guns[0]->handHolding;
    animatedRotation->animator->SetInt("HandHolding", hands);
}

// Returns whether the figure still holds its arm as for an aim, and hasn't begun to lower it.
bool ArmRotation::IsArmRaised() const {
    const Animator& figure = *animatedRotation->animator;
    const int layer = animatedRotation->animationLayer;
    return figure.IsIn(animatedRotation->rotationStateName, layer) && !figure.InTransition(layer);
}

// Called in each frame in which the hero doesn't aim. The first one begins to lower his arm.
void ArmRotation::LowerArm() {
    if (!IsArmRaised()) return;
    animatedRotation->ShowPose(); // from there it sinks; the hero may have turned round in this frame
    Animator& figure = *animatedRotation->animator;
    const int layer = animatedRotation->animationLayer;
    const bool holdsWithBothHands = figure.GetInt("HandHolding") == Firearm::kTwoHands;
    const float seconds = kRelaxTime * figure.State(layer).length;
    figure.CrossFade(holdsWithBothHands ? "Carry" : "Idle", seconds, layer);
}
COMPONENT(ArmRotation)
