// How a hero runs, crouches, jumps, falls and lands.
#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "core/settings/game_options.h"
#include "core/time_manager.h"
#include "engine/animation/animator.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/physics/body.h"
#include "engine/render/camera.h"
#include "engine/render/particle_system.h"
#include "engine/time.h"
#include "hero/crosshair.h"
#include "hero/movement/hero_movement.h"
#include "hero/platformer_2d_user_control.h"
#include "npcs/inventory.h"

namespace {
// Forces are given for a step of this length, whatever the steps are now.
constexpr float kForceStep = 0.005f;
constexpr float kJumpBonus = 1.16f;
constexpr float kRunBonus = 1.5f;
constexpr float kHitFadeTime = 0.25f;              // seconds that a hit pushes on
constexpr float kPauseAfterWallAssist = 0.05f;     // seconds in which a press is still meant for it
constexpr float kJumpWaitTime = 0.1f;              // seconds: a jump asked for just before landing still comes
constexpr float kFreshPass = 0.1f;                 // seconds left of the press onto a floor that he has passed
constexpr float kDropTime = 0.1f, kDropSpeed = 15; // through a floor
constexpr float kLateJumpTime = 0.22f;  // seconds past an edge in which the jump from the ground still counts
constexpr float kHardLandingSpeed = 10; // units a second: slower ones make no dust
constexpr float kFootstepTime = 0.3f;   // seconds between two footsteps
constexpr float kCorpseSpin = 40;       // degrees a second
constexpr float kCreepSpeed = 0.6f;     // units a second
constexpr float kLetGoSpeed = 1, kLetGoTime = 0.1f; // units a second away from a wall, and seconds
constexpr float kStepOfBlow = 0.8f;                 // units a second
constexpr float kSteepAim = 65;                     // degrees above the level
constexpr float kNearWall = 0.1f;                   // units
constexpr float kAheadOfMiddle = 0.55f;             // units
constexpr float kTurnsBehind = 0.5f;      // units behind him where he aims: less comes from a shaking picture, too
constexpr float kStickTurnsBehind = 0.1f; // of a stick's whole way
constexpr float kWalks = 0.4f;            // of a stick's whole way: less shows no walk
constexpr float kRests = 0.2f;            // units a second, and of a stick's whole way

constexpr AnimatorName kCrouchStates[] = {"IdleToCrouch",    "Crouch",       "CrouchDash_Front",
                                          "CrouchDash_Back", "CrouchToMove", "CrouchToIdle"};

// Returns how fast a hero moves so many seconds after the beginning of his blow, as a part of his usual speed.
float PaceInBlow(float seconds) {
    constexpr float kStands = 0.04f, kThrown = 0.07f, kRunsOn = 0.16f;            // when each part of the blow begins
    constexpr float kThrowTime = 0.09f, kCalmsDown = 0.04f;                       // how long the last two take
    if (seconds < kStands) return 1 - 0.8f * seconds / kStands;                   // he slows down,
    if (seconds < kThrown) return 0.2f;                                           // nearly stands,
    if (seconds < kRunsOn) return 0.2f + 1.6f * (seconds - kThrown) / kThrowTime; // is thrown forward
    return 1.7f - 0.7f * std::min(1.f, (seconds - kRunsOn) / kCalmsDown);         // and runs on
}

// The edge of a ledge has turned the hero up. It may stop his fall, but not throw him up.
float RiseAtLedge(float turned, float expected) {
    const bool wasFalling = expected < 0;
    return wasFalling ? std::min(turned, 0.f) : expected;
}

// Rock above the hero has taken some of his speed. A steep overhang doesn't slow his rise, but a flat ceiling does.
float RiseBelowOverhang(Vec2 turned, Vec2 expected) {
    const Vec2 lost = expected - turned;
    const bool isSteep = lost.y < std::abs(lost.x); // it has slowed his run more than his rise
    const bool stillRises = turned.y > kCreepSpeed;
    return isSteep && stillRises ? expected.y : turned.y;
}
}

// Makes the hero act on a frame of input. `jump` is a press, and `jetpack` says whether the button is still held.
void HeroMovement::ProcessInput(float move, bool crouch, bool jump, bool jetpack, bool fallFromOneWayPlatform,
                                bool jumpCancel, bool isDashInput) {
    jumpInput = jetpack;
    movementInput = move;
    isCrouching = crouch;
    UpdateJumpDownAssist();
    if (!isStomping) CrouchAndRun(move, crouch, isDashInput);
    if (GameOptions::FindInstance()->blockInput) StopMoveAnimation();

    if (isOnGround) RecoverOnGround(jump);
    JumpIfAsked(jump);
    if (thisRigidbody->velocity.y <= 0) blockVerticalVelocityModification = false; // until then he is thrown
    if (jumpCancel) CutJump();
    DropIfAsked(fallFromOneWayPlatform);
}

// Called in every frame without a stomp. `crouch` is the key. Under low rock the hero's head stays down without it,
// too, but then he can walk on.
void HeroMovement::CrouchAndRun(float move, bool crouch, bool isDashInput) {
    const bool isHeadDown = crouch || MustStayCrouched();
    ShowCrouch(isHeadDown);
    UpdateMoveAnimation(isHeadDown);
    const bool canBeSteered = isOnGround || airControl;
    if (canBeSteered) Run(move, crouch, isDashInput);
    doWeaponKnockback = false; // the gun asks for it anew in each frame
}

// Returns whether a hero who was crouched in the last frame has no room to get up.
bool HeroMovement::MustStayCrouched() const {
    const bool wasCrouched = anim->GetBool("Crouch"); // as ShowCrouch has left it
    return wasCrouched && IsCeilingLow();
}

// Shows whether the hero's head is down. In the air the figure stretches nevertheless.
void HeroMovement::ShowCrouch(bool isHeadDown) {
    const bool isShown = std::ranges::any_of(kCrouchStates, [&](AnimatorName state) { return anim->IsIn(state); });
    const bool mustGetDown = isHeadDown && !isShown;
    if (mustGetDown)
        anim->SetTrigger("InitCrouch");
    else
        anim->ResetTrigger("InitCrouch"); // or he would get down again later
    const bool isInAir = anim->GetBool("Jump") || anim->GetBool("Fall");
    anim->SetBool("Crouch", isHeadDown && !isInAir);
}

bool HeroMovement::IsCeilingLow() const {
    Ref<Collider> touched[4];
    const int count = Physics::InCircle(ceilingCheck->Position(), ceilingRadius, whatIsGround, touched);
    return IsAnySolid({touched, size_t(count)});
}

// Floors that let the hero through just now are not solid for him.
bool HeroMovement::IsAnySolid(std::span<const Ref<Collider>> things) const {
    return std::ranges::any_of(things, [&](const Ref<Collider>& thing) { return !thisCollider->Ignores(*thing); });
}

void HeroMovement::UpdateMoveAnimation(bool isCrouched) {
    if (isCrouched && !isDashing) return StopMoveAnimation();
    const float way = isDashing ? float(dashDirection) : userControl->horizontalMovement;
    ShowWalk(facingRight ? way : -way);
}

void HeroMovement::StopMoveAnimation() {
    ShowWalk(0);
}

// Shows the hero walking `forward`, from where he looks; below 0 it is backward.
void HeroMovement::ShowWalk(float forward) {
    SetOnFigure("Move", forward > kWalks);
    for (const Ref<Animator>& figure : {anim, upperBodyAnimator}) figure->SetBool("MoveBack", forward < -kWalks);
}

// Sets the hero's speed sideways for this frame. A rope moves him alone, until he has landed or is steered.
void HeroMovement::Run(float move, bool crouch, bool isDashInput) {
    if (!horizontalControl) return SlideOffRock(); // else he keeps the speed that he has
    const float ownSpeed = SpeedOfRun(move, crouch, isDashInput);
    const bool hasLanded = isOnGround && thisRigidbody->velocity.y <= 0;
    if (hasLanded || ownSpeed != 0) isUsingRope = false;
    if (!isUsingRope) SetSpeedSideways(ownSpeed);
}

// Moves a hero aside who wants to drop through a floor, but has one foot on the rock beside it.
void HeroMovement::SlideOffRock() {
    const bool isHalfOnRock = jumpDownAssistVelocity != 0;
    if (isHalfOnRock) thisRigidbody->velocity.x = jumpDownAssistVelocity;
}

// The hero's own speed, the help of the assists, his last hit and the recoil of his gun add up.
void HeroMovement::SetSpeedSideways(float ownSpeed) {
    Vec2& velocity = thisRigidbody->velocity;
    const float speedOfAssists = jumpDownAssistVelocity + upAssistVelocity + edgeAssistVelocity;
    velocity.x = speedOfAssists + ownSpeed + PushOfLastHit();
    if (doWeaponKnockback) velocity += CalculateKnockback();
}

// Returns how fast the hero runs by himself. Below 0 it is to the left. Without a direction the dash button leads him
// on where his last dash went.
float HeroMovement::SpeedOfRun(float move, bool crouch, bool isDashInput) const {
    const bool isCrouched = isOnGround && crouch;
    float direction = isCrouched ? move * crouchSpeed : move; // crouchSpeed is a part of the usual speed
    if (direction == 0 && isDashInput) direction = float(dashDirectionNow);
    const float speed = bulletTimeModifier * airSpeed * direction * maxSpeed * kRunBonus;
    return SpeedInMelee(speed);
}

// Returns the speed sideways that is left of the last hit.
float HeroMovement::PushOfLastHit() const {
    // The speed is for the next frame, so the hit counts as it will be in the middle of that one: a frame and a half
    // later than was counted.
    const float sinceHit = timeSinceWasHit + 1.5f * Time::Delta();
    return (1 - std::min(1.f, sinceHit / kHitFadeTime)) * externalHitVelocity.x;
}

// Returns what a melee attack makes of the speed at which the hero runs. Whoever stands takes a small step forward.
float HeroMovement::SpeedInMelee(float speed) const {
    if (!playerWeaponController->isAttackingMelee) return speed;
    if (speed == 0) speed = facingRight ? kStepOfBlow : -kStepOfBlow;
    return speed * PaceInBlow(playerWeaponController->timeSinceLastMeleeAttack);
}

// Returns how much a shot of the gun in hand changes the hero's velocity. It pushes him back, but not up or down.
Vec2 HeroMovement::CalculateKnockback() const {
    if (playerWeaponController->firearms.empty()) return {};
    const Firearm& gun = *playerWeaponController->firearms[0];
    const float aim = gun.Object().WorldRotation().Degrees();
    if (IsSteep(aim)) return {};
    const float speed = gun.GetRecoil() * kForceStep * TimeManager::LegacyForceMultiplier / thisRigidbody->mass;
    const float speedBack = speed * std::cos(aim * kDegrees); // 0 degrees are straight ahead, on both sides
    return {facingRight ? -speedBack : speedBack, 0};
}

// Returns whether a gun that is turned by so many degrees points steeply up. To the left it turns the other way round.
bool HeroMovement::IsSteep(float aim) const {
    const float aboveLevel = facingRight ? aim : 360 - aim;
    return aboveLevel > kSteepAim && aboveLevel <= 90;
}

// Called each frame while the hero is on the ground: all that he can do again because of that.
void HeroMovement::RecoverOnGround(bool isJumpPressed) {
    userControl->enteringLevelBlockStomp = false; // which is only for his way into the room
    RenewDashes();
    const bool isJumpingOff = isJumpPressed || didActuallyJump; // his feet are still near the ground then
    if (!isStomping && !isJumpingOff) RenewJumps();
}

void HeroMovement::RenewJumps() {
    jumpCountNow = 0;
    userControl->jumpCancelCount = 0; // letting go of the button may cut the next jump short
}

// Jumps at a press, or on the ground for a press that came just before landing.
void HeroMovement::JumpIfAsked(bool isPressed) {
    if (isPressed && IsFallingFreely()) userControl->queuedJumpTime = kJumpWaitTime; // for the landing
    const bool isAsked = isPressed || (isOnGround && IsPressWaiting());
    if (isAsked && MayJump()) ApplyJump(); // which also ends the wait
}

bool HeroMovement::IsFallingFreely() const {
    const bool isFalling = !isOnGround && thisRigidbody->velocity.y <= 0;
    return isFalling && !IsHoppingOverStep() && !IsHelpedUpWall();
}

// Returns whether a press in the air still waits for the landing. The time for that, which userControl lets run out, is
// rounded to the nearest frame, so that it is as long at any frame rate.
bool HeroMovement::IsPressWaiting() const {
    const float halfAFrame = Time::UnscaledDelta() / 2;
    return userControl->queuedJumpTime > -halfAFrame;
}

// Returns true when the hero has a jump left. While he drops through a floor, the player's settings must allow it, too.
bool HeroMovement::MayJump() const {
    const bool hasJumpLeft = float(jumpCountNow) < float(jumpCount) + (*inventory)[Modifier::MultiplyJump];
    return hasJumpLeft && (!IsDropping() || GameOptions::FindInstance()->autoJumpDownEnabled);
}

// Returns true also for a moment after the help up a wall.
bool HeroMovement::IsHelpedUpWall() const {
    return IsOnWayUpWall() || timeSinceWallAssistUsed <= kPauseAfterWallAssist;
}

// Begins a jump from the ground, or in the air.
void HeroMovement::ApplyJump() {
    EndMovesBeforeJump();
    CountJump();
    const bool isJumpInAir = jumpCountNow > 1;
    if (isJumpInAir) ShowJumpInAir();
    thisRigidbody->velocity.y = SpeedOfJump();
    if (soundJump) soundJump->Play();
    NoteJump();
}

// A jump ends the hero's dash, his stomp and the help up a wall.
void HeroMovement::EndMovesBeforeJump() {
    if (isDashing) StopDash();
    if (isStomping) {
        jumpCountNow = 1; // what follows is a jump in the air
        StopStompPlayer(kWithoutShake, kWithShockwave);
    }
    wasWallAssistUsed = false; // not by EndWallAssist, after which he would count as helped for a moment longer
}

// Remembers when and where the jump began. The press that asked for it has had its effect: it neither waits for a
// landing any longer, nor counts as a new one again.
void HeroMovement::NoteJump() {
    didActuallyJump = true;
    timeSinceLastJump = 0;
    lastUserJumpHeight = Position().y;
    userControl->wasJumpInput = true;
    userControl->queuedJumpTime = 0;
    userControl->jumpCancelCount = 0; // letting go of the button may cut this jump short
}

// Returns the speed that the force of a jump gives the hero. Who moves faster than the world also jumps faster.
float HeroMovement::SpeedOfJump() const {
    return jumpForce * kJumpBonus * kForceStep * TimeManager::LegacyForceMultiplier * bulletTimeModifier /
           thisRigidbody->mass;
}

// Counts the jumps since the hero left the ground, because he has only a few of them. Whoever has just come up through
// a floor jumps as if from that.
void HeroMovement::CountJump() {
    const bool hasJustPassedFloor = SecondsOfPress() > kFreshPass;
    jumpCountNow = hasJustPassedFloor ? 1 : jumpCountNow + 1;
}

void HeroMovement::ShowJumpInAir() {
    if (multipleJumpParticleSystem)
        Instantiate(Ref<SceneObject>(multipleJumpParticleSystem->Object()), Position() + Vec3(0, 2));
    Vibrate(0.075f, 0.02f);
}

// Whoever lets go of the button early jumps less high. A rise that is no jump goes on.
void HeroMovement::CutJump() {
    Vec2& velocity = thisRigidbody->velocity;
    const bool isLifted = IsCarriedIntoRoom() || IsThrownUp() || IsOnWayUpWall();
    const bool isInDash = isDashing && !isStomping;
    if (velocity.y > 0 && !isLifted && !isInDash) velocity.y /= 2;
}

// Called in each frame with whether the player wants the hero to drop through the floor on which he stands.
void HeroMovement::DropIfAsked(bool isAsked) {
    oneWayPlatformFallingTime -= Time::Delta();            // the rest of the last drop
    const bool isHalfOnRock = jumpDownAssistVelocity != 0; // he first slides off it
    if (isAsked && isOnOneWayCollision && !isHalfOnRock) DropThroughFloor();
}

// Lets the hero drop through the one-way floor below him, unless he comes down on it with a stomp from higher up.
void HeroMovement::DropThroughFloor() {
    if (isStomping) {
        if (!IsRightAboveFloor()) return;
        StopStompPlayer(kWithoutShake, kWithShockwave);
    }
    BeginDrop();
}

void HeroMovement::BeginDrop() {
    oneWayPlatformFallingTime = kDropTime; // as long as that lasts, IsDropping is true,
    ChooseFloorsToStandOn();               // and no floor holds him
    thisRigidbody->velocity = {0, -kDropSpeed};
    isOnGround = false;
    jumpCountNow = 1; // whoever also presses Jump wants to get down, not up again
}

bool HeroMovement::IsRightAboveFloor() const {
    constexpr float kRightAbove = 1; // unit
    const Vec2 from = Feet() + Vec2(0, kRightAbove);
    return bool(Physics::Ray(from, {0, -1}, 2 * kRightAbove, oneWayMask));
}

// Called in every fixed step. Finds out how the hero moves now, shows that, and lets him move on.
void HeroMovement::UpdateMovements() {
    if (!hasBeenInitialized) return;
    UpdateDashMotion();
    if (isStomping) LimitStomp();
    UpdateGround(); // after dash and stomp, because it depends on his speed whether he leaves the ground
    if (isDead) SpinInAir();
    ShowLanding(); // before his speed and the time of his flight change
    const bool isMoving = HasMoved() && !GameOptions::FindInstance()->blockInput;
    if (!isDead) HelpOverObstacles(isMoving);
    ShowMovement(isMoving);
    UpdateAirTime();
    CheckGround(); // last, because one-way floors correct the speed that all others have set
    StartRoutine(MakeStep());
}

// Helps a hero who has run against a wall, or would just miss an edge.
void HeroMovement::HelpOverObstacles(bool isMoving) {
    FixedUpdateWallAssist(isMoving);
    UpdateEdgeAssist();
}

// Shows on the figure, with dust, sounds and the pad how the hero moves.
void HeroMovement::ShowMovement(bool isMoving) {
    ShowDash(isMoving);
    ShowRunDust();
    ShowRest();
    ShowJumpOrFall();
    PlayFootsteps();
    const bool hasBegunDash = isDashing && !wasDashing;
    if (hasBegunDash) Vibrate(0.1f, 0.1f);
}

// A dead hero turns round and round, and counts as in the air also where he touches the ground.
void HeroMovement::SpinInAir() {
    isOnGround = false;
    const float turn = (facingRight ? 1.f : -1.f) * kCorpseSpin * Time::FixedDelta();
    if (animParent) animParent->SetLocalRotation(Rotation(animParent->LocalRotation().Degrees() + turn));
}

// Lets the physics move the hero by a fixed step, and corrects his speed before and after it: how long a step is, and
// how many of them a frame has, must not matter.
Routine HeroMovement::MakeStep() {
    previousPosition = Position(); // from which HasMoved measures the step
    wasDashing = isDashing;
    const Step step = BeginStep();
    co_await NextFixedStep(); // the physics moves him
    EndStep(step);
    if (!isDead) UpdateGroundAfterStep();
}

// Sets the speed with which the physics moves the hero in a fixed step.
HeroMovement::Step HeroMovement::BeginStep() {
    if (isStomping) SlowStompAboveGround();
    MoveAwayFromCorner();                   // if one has held him up a moment ago
    fallSpeed = -thisRigidbody->velocity.y; // for HasLandedHard, because the ground may stop him in this step
    return IsOnFoot() ? BeginStepOnFoot() : BeginStepInAir();
}

// On foot the hero follows the ground, and gravity must not pull him off his way. The physics subtracts its pull before
// it moves him, so that is added here.
HeroMovement::Step HeroMovement::BeginStepOnFoot() {
    Vec2& velocity = thisRigidbody->velocity;
    const float pull = PullOfStep();
    climbSpeed = SpeedAlongGround();
    velocity.y = climbSpeed + pull;
    return {.isOnFoot = true, .expected = velocity - Vec2(0, pull)};
}

// In the air the hero must move with the mean speed that he has during the step, and not with that at its end. So half
// of gravity's pull, which the physics subtracts before it moves him, is kept back until EndStep.
HeroMovement::Step HeroMovement::BeginStepInAir() {
    Vec2& velocity = thisRigidbody->velocity;
    const float pull = PullOfStep(), keptBack = pull / 2;
    climbSpeed = 0; // he runs along no slope
    velocity.y += keptBack;
    const Vec2 meanVelocity = velocity - Vec2(0, pull);
    return {.isOnFoot = false, .pullAfterwards = keptBack, .expected = meanVelocity};
}

// Called when the physics has moved the hero. `step` says how fast he should be now, if nothing was in his way.
void HeroMovement::EndStep(const Step& step) {
    if (IsHeldUpByCorner(step.expected)) LetGoOfCorner(); // asked before the next line gives back what he has lost
    RestoreSteeredSpeed(step.expected);
    const bool risesAsExpected = std::abs(step.expected.y - thisRigidbody->velocity.y) < kStill;
    if (risesAsExpected) SetSpeedAfterFreeStep(step); // else ground or ceiling has stopped him
}

// Called when nothing has changed how fast the hero rises or falls. Takes back what BeginStep did only for that step.
void HeroMovement::SetSpeedAfterFreeStep(const Step& step) {
    float& riseSpeed = thisRigidbody->velocity.y;
    if (step.isOnFoot) {
        climbSpeed = footing.ClimbSpeed(step.expected.x); // of the slope alone, without the way down onto the ground
        riseSpeed = climbSpeed;
    } else {
        riseSpeed = step.expected.y - step.pullAfterwards; // the half of gravity's pull that was kept back
    }
}

// Finds out at once where a fixed step has led the hero: the player's next keys may come before the next step, and ask
// whether he is on the ground.
void HeroMovement::UpdateGroundAfterStep() {
    const bool isRising = thisRigidbody->velocity.y > kStill;
    if (!isRising) ChooseFloorsToStandOn(); // first, because only floors that hold him are ground
    UpdateGround();
    const bool hasStompLanded = isStomping && isOnGround;
    if (hasStompLanded) StompPlayer(); // which ends the stomp, because he is on the ground
    UpdateGravity();                   // of which a stomp had none
}

// A corner that is flush with a wall can hold up who falls along it, as that of a closed door does.
bool HeroMovement::IsHeldUpByCorner(Vec2 expected) const {
    const bool wasFalling = !isOnGround && expected.y < 0;
    const bool wasStopped = thisRigidbody->velocity.y - expected.y > kStill;
    return wasFalling && wasStopped && (IsWallAt(1) || IsWallAt(-1));
}

void HeroMovement::LetGoOfCorner() {
    letGoSpeed = IsWallAt(1) ? -kLetGoSpeed : kLetGoSpeed;
    letGoTimeLeft = kLetGoTime;
}

void HeroMovement::MoveAwayFromCorner() {
    letGoTimeLeft -= Time::FixedDelta();
    if (letGoTimeLeft > 0 && !isOnGround) thisRigidbody->velocity.x = letGoSpeed;
}

// Returns true for rock right beside the hero; a `side` of 1 is right. A low step holds him as well as a wall that is
// as high as he is.
bool HeroMovement::IsWallAt(float side) const {
    const Vec2 beside = {side * (initColliderSize.x + kNearWall) / 2, initColliderSize.y / 2};
    Ref<Collider> touched[1];
    return Physics::InBox(Vec2(Position()) + beside, {kNearWall, initColliderSize.y}, kWalls, touched) > 0;
}

// Gives a hero whom his player steers the speed back that rock has taken in this step.
void HeroMovement::RestoreSteeredSpeed(Vec2 expected) {
    if (!IsSteered()) return;
    Vec2& velocity = thisRigidbody->velocity;
    const bool isFlying = !isOnGround || IsOnWayUpWall();
    if (isFlying && !IsThrownUp()) velocity.y = RiseAlongRock(velocity, expected);
    velocity.x = expected.x; // also toward a wall: it is set once a frame, and must last for all steps of that
}

// Returns whether the hero goes where his player wants. A rope moves him alone, and so does a hit in its first frame.
bool HeroMovement::IsSteered() const {
    const bool wasHitInThisFrame = timeSinceWasHit <= 0;
    return isInControl && !isDead && !isUsingRope && !wasHitInThisFrame;
}

// Returns how fast a hero should rise whom rock has turned from the `expected` velocity. Without this, running against
// an overhang would press him down, and against the edge of a ledge throw him up, anew in each step.
float HeroMovement::RiseAlongRock(Vec2 turned, Vec2 expected) {
    const bool hasLostSpeedAhead = (expected.x - turned.x) * expected.x > kStill;
    if (!hasLostSpeedAhead) return turned.y;
    const bool wasTurnedUp = turned.y > expected.y;
    return wasTurnedUp ? RiseAtLedge(turned.y, expected.y) : RiseBelowOverhang(turned, expected);
}

// Returns whether the hero moved sideways in the last step. Whoever is pressed against a wall still creeps a little.
bool HeroMovement::HasMoved() const {
    return std::abs(Position().x - previousPosition.x) > kCreepSpeed * Time::FixedDelta();
}

// Returns whether the hero has come down from a fall in this fixed step, fast enough to show it. Asked after
// UpdateGround has found the ground, and before UpdateAirTime forgets the flight.
bool HeroMovement::HasLandedHard() const {
    const bool hasJustLanded = isOnGround && timeWasNotOnGround > 0;
    const float speed = std::max(fallSpeed, -thisRigidbody->velocity.y); // the ground may have stopped him already
    return hasJustLanded && HasFallenFreely() && speed > kHardLandingSpeed;
}

// A stomp lands with a bang of its own, a hop over a step runs on, and who was just put on the ground never fell.
bool HeroMovement::HasFallenFreely() const {
    const bool wasPutThere = timeSinceAlignedWithGround <= 0.1f || alignWithGround;
    return !isStomping && !IsHoppingOverStep() && !wasPutThere;
}

// Shows a hard landing on the figure, with dust, sound and the pad.
void HeroMovement::ShowLanding() {
    if (!HasLandedHard()) return;
    ShowEffect(fxPlayerLand, Position() + Vec3(0, -0.3f), fxLandPoolIdx);
    if (soundLand) soundLand->Play();
    Vibrate(0.075f, 0.02f, 0.1f);
    anim->SetTrigger(movementInput == 0 ? "Land" : "LandMove");
    upperBodyAnimator->SetTrigger("Land");
}

// Counts for how long the hero has been in the air. That decides which jumps, dashes and landings he has.
void HeroMovement::UpdateAirTime() {
    timeSinceAlignedWithGround += Time::FixedDelta();
    timeWasNotOnGround = isOnGround ? 0 : timeWasNotOnGround + Time::FixedDelta();
    if (isDashing) wasAirDashSinceGrounded = true;
    if (isOnGround) wasAirDashSinceGrounded = false;
    const bool isTooLateToJump = timeWasNotOnGround > kLateJumpTime && !IsHeldByOpening();
    if (isTooLateToJump) jumpCountNow = std::max(jumpCountNow, 1); // whoever ran over an edge has lost his first jump
}

void HeroMovement::ShowRest() {
    const Vec2 velocity = thisRigidbody->velocity;
    const bool isStill = std::abs(velocity.y) <= kRests && std::abs(velocity.x) <= kRests;
    upperBodyAnimator->SetBool("Idle", isOnGround && isStill && std::abs(movementInput) < kRests);
}

// Shows on the figure whether the hero jumps or falls. A hop over a low step is neither, nor are the `ignoreFallTime`
// seconds after it.
void HeroMovement::ShowJumpOrFall() {
    ignoreFallTime -= Time::FixedDelta();
    const bool isInAir = !isOnGround && !IsHoppingOverStep() && ignoreFallTime <= 0;
    const bool isRising = thisRigidbody->velocity.y > 0;
    const bool isFalling = isInAir && !isRising && !IsHelpedUpWall();
    // The help up a wall shows no jump of its own, but whoever was in the air before it goes on like that.
    const bool isJumping = isInAir && isRising && (!IsHelpedUpWall() || wasJumpFallPreviouslySet);
    SetOnFigure("Fall", isFalling);
    SetOnFigure("Jump", isJumping);
    wasJumpFallPreviouslySet = isFalling || isJumping;
}

// Lets footsteps be heard while the hero runs, and twice as many in a dash.
void HeroMovement::PlayFootsteps() {
    float& timeSinceLast = timeToNextFootstepSound;
    timeSinceLast += Time::FixedDelta() * (isDashing ? 2.f : 1.f);
    const bool isRunning = std::abs(movementInput) > kWalks && isOnGround && !isCrouching;
    if (!isRunning || timeSinceLast <= kFootstepTime) return;
    PlayAudioFootsteps();
    timeSinceLast = 0;
}

void HeroMovement::PlayAudioFootsteps() {
    if (!soundFootsteps) return;
    soundFootsteps->Play();
    soundFootsteps->SetParameter("Footsteps_Run", isDashing ? 1 : 0);
}

// A hero looks where he aims, and outside of fights where he runs.
void HeroMovement::FlipIfNeeded() {
    const bool isFighting = playerWeaponController->wasInCombatRecently() && crosshair;
    if (isFighting) {
        if (AimsBehind()) Flip();
    } else if (movementInput != 0) {
        const bool runsRight = movementInput > 0;
        if (runsRight != facingRight) Flip();
    }
}

// Returns whether the player aims behind the hero's back. With a stick its direction counts, and not the crosshair:
// that stands before the muzzle, which is behind the hero while he aims straight up.
bool HeroMovement::AimsBehind() const {
    const float back = facingRight ? -1.f : 1.f;
    if (usesPad) return crosshair->LastPadInput().x * back > kStickTurnsBehind;
    return (crosshair->Position().x - Position().x) * back > kTurnsBehind;
}

void HeroMovement::Flip() {
    facingRight = !facingRight;
    if (!anim) return;
    Vec3 scale = anim->Object().LocalScale();
    scale.x = std::copysign(scale.x, facingRight ? 1.f : -1.f);
    anim->Object().SetLocalScale(scale);
}

// For so many seconds the hero keeps his speed to the side, wherever his player steers.
Routine HeroMovement::loseHorizontalControl(float time) {
    horizontalControl = false;
    co_await Seconds(time);
    horizontalControl = true;
}

// Finds what the hero moves with. Called again when his figure changes.
void HeroMovement::PrepareMovement() {
    FindGroundCheckPoints();
    ceilingCheck = Object().FindChild("CeilingCheck");
    whatIsGround = LayerMask{"Default", "CollisionOneWay"};
    oneWayMask = LayerMask{"CollisionOneWay"};
    dashAdd = Object().FindChild("DashAdd");
    stompAdd = Object().FindChild("StompAdd");
    for (const Ref<SceneObject>& lines : {dashAdd, stompAdd}) ShowSpeedLines(lines, false); // until he dashes or stomps
    dashAnimator = FindOn<Animator>(Object(), "Dash");
    stompAnimator = FindOn<Animator>(Object(), "Stomp");
    if (!hasBeenInitialized) NoteUsualMeasures(); // later these may be those of a dash or a crouch
}

// The first one is below the middle of the feet, the others on the left and on the right.
void HeroMovement::FindGroundCheckPoints() {
    groundCheckPoints.clear();
    for (const char* name : {"GroundCheck_01", "GroundCheck_02", "GroundCheck_03"})
        if (Ref<SceneObject> point = Object().FindChild(name)) groundCheckPoints.push_back(point);
}

void HeroMovement::NoteUsualMeasures() {
    if (playerCenter) centerPointPosition = playerCenter->LocalPosition();
    if (thisRigidbody) originalGravityScale = thisRigidbody->gravityScale;
    if (!thisCollider || !playerTrigger) return;
    initColliderOffset = thisCollider->offset;
    initColliderSize = thisCollider->size;
    initTriggerOffset = playerTrigger->offset;
    initTriggerSize = playerTrigger->size;
}

// Ends whatever the hero is doing. A stomp ends without the shake and the shockwave of StopStompPlayer.
void HeroMovement::StopMoving() {
    if (thisRigidbody) thisRigidbody->velocity = {};
    StopDash();
    RenewDashes();
    isStomping = false;
    movingUpBlockedOnSmallPlatform = false;
    horizontalControl = true;
    ShowStomp(false);
    for (const Ref<Animator>& air : {dashAnimator, stompAnimator}) // it must not fade where the hero is put next
        if (air) air->CrossFade("Hidden", 0);
}

// Called after the hero was placed somewhere else. Nothing that he did where he was goes on, nor does his fight.
void HeroMovement::ResetMovement() {
    StopMoving();
    EndWallAssist();
    ForgetFloors();
    velocityWhenPaused = {};
    Object().SetLocalRotation(Rotation(0));
    if (animParent) animParent->SetLocalRotation(Rotation(0)); // SpinInAir may have turned him
    if (!playerWeaponController) return;                       // who never took part has none yet
    constexpr float kLongAgo = 999;
    playerWeaponController->timeSinceWasInCombat = kLongAgo;
    playerWeaponController->timeSinceWasShooting = kLongAgo;
}

Vec3 HeroMovement::GetWorldPositionOnPlane(Vec3 screenPosition, float z) {
    return Camera::Main()->ScreenToWorld(screenPosition, z);
}

// Returns where the hero will be after `t` seconds of falling, a little ahead of his middle. With the assist, he is
// pushed on the way he runs.
Vec3 HeroMovement::predictFallPosition(bool withAssist, float t) const {
    const Vec2 velocity = thisRigidbody->velocity;
    const float push = withAssist ? movementInput * edgeAssistMaxVelocity : 0;
    const float gravity = -Physics::kGravity * thisRigidbody->gravityScale;
    const float wayAside = movementInput * kAheadOfMiddle + (velocity.x + push) * t;
    const float wayUp = velocity.y * t + 0.5f * gravity * t * t;
    return Position() + Vec3(wayAside, wayUp);
}

// Returns how fast a hero must start to get so high.
float HeroMovement::SpeedToRise(float height) const {
    return std::sqrt(std::max(height, 0.f) * thisRigidbody->gravityScale * 2 * Physics::kGravity);
}

// Called once a frame, for what needn't be done in every fixed step.
void HeroMovement::UpdateMovementOnceAFrame() {
    UpdateGravity();
    timeSinceLastJump += Time::Delta();
    timeSinceWasHit += Time::Delta();
    NoteWhereFallBegins();
    ShowGroundDashDust();
    CheckStopAtOneWayPlatform();
    UpdateCollider();
    playerCenter->SetLocalPosition(centerPointPosition * (isCrouching ? 0.5f : 1));
    ForgetOlderHold();
}

// The shockwave of a stomp depends on how far the hero has fallen.
void HeroMovement::NoteWhereFallBegins() {
    const bool isFalling = !isOnGround && thisRigidbody->velocity.y <= 0;
    if (!isFalling) jumpPeakHeight = Position().y;
}

// An opening that holds the hero back says so anew in every frame. What it has said in this one still counts in the
// next, for IsHeldByOpening.
void HeroMovement::ForgetOlderHold() {
    wantedToLeaveLevel = wantsToLeaveLevel;
    wantsToLeaveLevel = false;
}

// Sets how much faster than the world the hero moves. A jump that has begun goes on as high and as far as it would
// have.
void HeroMovement::SetPace(float pace) {
    thisRigidbody->velocity *= pace / bulletTimeModifier;
    bulletTimeModifier = pace;
    UpdateGravity();
}

void HeroMovement::UpdateGravity() {
    const bool isFloating = isStomping || (isDashing && !IsOnWayUpWall());
    thisRigidbody->gravityScale = isFloating ? 0 : originalGravityScale * bulletTimeModifier * bulletTimeModifier;
}
COMPONENT(HeroMovement)
