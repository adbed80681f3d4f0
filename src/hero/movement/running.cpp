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
constexpr float kHitFade = 0.25f;        // seconds that a blow pushes on
constexpr float kAssistPause = 0.05f;    // seconds after a wall assist in which a press is still meant for it
constexpr float kJumpWaits = 0.1f;       // seconds: a jump asked for just before landing still comes
constexpr float kJumpWithoutPass = 0.1f; // seconds of the pause after passing a floor in which a jump is the first one
constexpr float kDropTime = 0.1f, kDropSpeed = 15; // through a floor
constexpr float kGrace = 0.22f;                 // seconds past an edge in which the jump from the ground still counts
constexpr float kHardLanding = -10;             // units a second: slower ones make no dust
constexpr float kStepTime = 0.3f;               // seconds between two footsteps
constexpr float kCorpseSpin = 40;               // degrees a second
constexpr float kCreeps = 0.6f;                 // units a second
constexpr float kLetsGo = 1, kLetsGoFor = 0.1f; // units a second away from a wall, and seconds
constexpr float kNearWall = 0.1f;               // units
constexpr float kTurnsAt = 0.5f;      // units behind him where he aims: less comes from a shaking picture, too
constexpr float kStickTurnsAt = 0.1f; // of a stick's whole way

constexpr AnimatorName kCrouchStates[] = {"IdleToCrouch",    "Crouch",       "CrouchDash_Front",
                                          "CrouchDash_Back", "CrouchToMove", "CrouchToIdle"};
}

void HeroMovement::ProcessInput(float move, bool crouch, bool jump, bool jetpack, bool fallFromOneWayPlatform,
                                bool jumpCancel, bool isDashInput) {
    Vec2& velocity = thisRigidbody->velocity;
    jumpInput = jetpack;
    movementInput = move;
    isCrouching = crouch;
    UpdateJumpDownAssist();
    if (!isStomping) {
        const bool isCrouched = UpdateCrouch(crouch);
        UpdateMoveAnimation(isCrouched);
        // Whoever can't get up under low rock walks on.
        if (isOnGround || airControl) Run(move, crouch, isDashInput);
        doWeaponKnockback = false;
        // Right after the jump the feet are still near the ground.
        if (!jump && isOnGround && !didActuallyJump) {
            jumpCountNow = 0;
            userControl->jumpCancelCount = 0;
        }
    }
    if (GameOptions::FindInstance()->blockInput) StopMoveAnimation();
    if (isOnGround) {
        isDashingAllowed = 0;
        userControl->enteringLevelBlockStomp = false;
    }

    const bool isAssisted = wasWallAssistUsed || timeSinceWallAssistUsed <= kAssistPause;
    if (jump && !isOnGround && velocity.y <= 0 && !movingUpBlockedOnSmallPlatform && !isAssisted)
        userControl->queuedJumpTime = kJumpWaits;
    // The wait is rounded to the nearest frame, so that it is as long at any frame rate.
    const bool hasWaited = isOnGround && userControl->queuedJumpTime > -Time::UnscaledDelta() / 2;
    if (jump || hasWaited) {
        const bool hasJump = float(jumpCountNow) < float(jumpCount) + (*inventory)[Modifier::MultiplyJump];
        if (hasJump && (GameOptions::FindInstance()->autoJumpDownEnabled || oneWayPlatformFallingTime <= 0))
            ApplyJump();
    }
    if (velocity.y <= 0) blockVerticalVelocityModification = false; // until then he is thrown, however short he jumped
    if ((!isDashing || isStomping) && jumpCancel && !stopAtOneWayPlatform && !blockVerticalVelocityModification &&
        !wasWallAssistUsed) {
        if (velocity.y > 0) velocity.y /= 2;
        userControl->jumpCancel = false;
    }
    oneWayPlatformFallingTime -= Time::Delta();
    if (fallFromOneWayPlatform && isOnOneWayCollision && jumpDownAssistVelocity == 0) DropThroughFloor();
}

// Returns whether the hero is crouched, which also lasts as long as there is no room to get up.
bool HeroMovement::UpdateCrouch(bool crouch) {
    if (!crouch && anim->GetBool("Crouch")) {
        Ref<Collider> above[4];
        const int count = Physics::InCircle(ceilingCheck->Position(), ceilingRadius, whatIsGround, above);
        crouch = std::any_of(above, above + count, [&](const auto& rock) { return !thisCollider->Ignores(*rock); });
    }
    const bool isInState = std::any_of(std::begin(kCrouchStates), std::end(kCrouchStates),
                                       [&](AnimatorName state) { return anim->IsIn(state); });
    if ((crouch && !isInState) || !anim->GetBool("Crouch")) anim->SetTrigger("InitCrouch");
    if (isInState) anim->ResetTrigger("InitCrouch");
    anim->SetBool("Crouch", crouch && !anim->GetBool("Jump") && !anim->GetBool("Fall"));
    return crouch;
}

void HeroMovement::UpdateMoveAnimation(bool isCrouched) {
    const int facing = facingRight ? 1 : -1;
    float way = userControl->horizontalMovement;
    if (isDashing)
        way = float(dashDirection);
    else if (isCrouched)
        return StopMoveAnimation();
    const bool isForward = way * float(facing) > 0.4f, isBackward = way * float(facing) < -0.4f;
    SetOnFigure("Move", isForward);
    for (const Ref<Animator>& figure : {anim, upperBodyAnimator}) figure->SetBool("MoveBack", isBackward);
}

void HeroMovement::StopMoveAnimation() {
    SetOnFigure("Move", false);
    for (const Ref<Animator>& figure : {anim, upperBodyAnimator}) figure->SetBool("MoveBack", false);
}

void HeroMovement::Run(float move, bool isCrouched, bool isDashInput) {
    Vec2& velocity = thisRigidbody->velocity;
    if (isOnGround && isCrouched) move *= crouchSpeed;
    if (!horizontalControl) {
        if (jumpDownAssistVelocity != 0) velocity.x = jumpDownAssistVelocity;
        return;
    }
    if (move == 0 && isDashInput) move = float(dashDirectionNow);
    const float speed = SlowInMelee(bulletTimeModifier * airSpeed * move * maxSpeed * kRunBonus);
    if (speed == 0 && isUsingRope && !(isOnGround && velocity.y <= 0)) return;
    // The speed is for the next frame, so the blow counts as it will be in the middle of that one: a frame and a half
    // later than was counted.
    const float sinceHit = timeSinceWasHit + 1.5f * Time::Delta();
    const float blow = (1 - std::min(1.f, sinceHit / kHitFade)) * externalHitVelocity.x;
    velocity.x = jumpDownAssistVelocity + upAssistVelocity + edgeAssistVelocity + speed + blow;
    if (doWeaponKnockback) velocity += CalculateKnockback();
    isUsingRope = false;
}

// A blow stops the hero, throws it forward, and lets it run on.
float HeroMovement::SlowInMelee(float speed) const {
    if (!playerWeaponController->isAttackingMelee) return speed;
    if (speed == 0) speed = facingRight ? 0.8f : -0.8f;
    const float t = playerWeaponController->timeSinceLastMeleeAttack;
    if (t < 0.04f) return speed * (1 - 0.8f * t / 0.04f);
    if (t < 0.07f) return speed * 0.2f;
    if (t < 0.16f) return speed * (0.2f + 1.6f * (t - 0.07f) / 0.09f);
    return speed * (1.7f - 0.7f * std::min(1.f, (t - 0.16f) / 0.04f));
}

Vec2 HeroMovement::CalculateKnockback() const {
    if (playerWeaponController->firearms.empty()) return {};
    const Firearm& gun = *playerWeaponController->firearms[0];
    const float aim = gun.Object().WorldRotation().Degrees();
    const bool isSteep = facingRight ? aim > 65 && aim <= 90 : aim >= 270 && aim < 295;
    if (isSteep) return {};
    const float push = gun.GetRecoil() * (facingRight ? -1.f : 1.f) * kForceStep * TimeManager::LegacyForceMultiplier;
    return {push / thisRigidbody->mass * std::cos(aim * kDegrees), 0};
}

void HeroMovement::ApplyJump() {
    if (isDashing) StopDash();
    if (isStomping) {
        jumpCountNow = 1;
        StopStompPlayer(false, true);
    }
    if (oneWayPassingParticleCooldown > kJumpWithoutPass) {
        jumpCountNow = 1;
    } else if (++jumpCountNow > 1) {
        if (multipleJumpParticleSystem)
            Instantiate(Ref<SceneObject>(multipleJumpParticleSystem->Object()), Position() + Vec3(0, 2));
        Vibrate(0.075f, 0.02f);
    }
    thisRigidbody->velocity.y = jumpForce * kJumpBonus * kForceStep * TimeManager::LegacyForceMultiplier *
                                bulletTimeModifier / thisRigidbody->mass;
    if (soundJump) soundJump->Play();
    userControl->jumpCancelCount = 0;
    userControl->wasJumpInput = true;
    userControl->queuedJumpTime = 0;
    didActuallyJump = true;
    timeSinceLastJump = 0;
    lastUserJumpHeight = Position().y;
    wasWallAssistUsed = false;
}

// A stomp that begins right above the floor becomes a drop; from higher up it lands there.
void HeroMovement::DropThroughFloor() {
    if (isStomping) {
        if (!Physics::Ray(groundCheckPoints.at(0)->Position() + Vec3(0, 1), {0, -1}, 2, oneWayMask)) return;
        StopStompPlayer(false, true);
    }
    oneWayPlatformFallingTime = kDropTime;
    jumpCountNow = 1; // whoever also presses Jump wants to get down, not up again
    thisRigidbody->velocity = {0, -kDropSpeed};
    isOnGround = false;
    ChooseFloorsToStandOn();
}

// Everything below happens in every fixed step, in this order.
void HeroMovement::UpdateMovements() {
    if (!hasBeenInitialized) return;
    UpdateDashMotion();
    if (isStomping) {
        if (stompTimeLeft > 0) stompTimeLeft -= Time::FixedDelta();
        if (stompTimeLeft <= 0) StopStompPlayer(true, true);
    }
    FindGround();
    if (isDead) {
        isOnGround = false;
        const float turn = (facingRight ? 1.f : -1.f) * kCorpseSpin * Time::FixedDelta();
        if (animParent) animParent->SetLocalRotation(Rotation(animParent->LocalRotation().Degrees() + turn));
    }
    Land();
    timeSinceAlignedWithGround += Time::FixedDelta();
    anim->ResetTrigger("AirDash");
    upperBodyAnimator->ResetTrigger("AirDash");
    wallHitSoundTimer -= Time::FixedDelta();

    const bool isMoving = HasMoved() && !GameOptions::FindInstance()->blockInput;
    if (!isDead) {
        FixedUpdateWallAssist(isMoving);
        UpdateEdgeAssist();
    }
    ShowDash(isMoving);
    const Vec2 velocity = thisRigidbody->velocity;
    if (fxPlayerMove) {
        if (isOnGround && std::abs(velocity.x) > 0.01f)
            fxPlayerMove->Play();
        else
            fxPlayerMove->Stop();
    }
    UpdateAirTime();
    UpdateJumpAndFall();
    CheckGround();
    PlayFootsteps();
    previousPosition = Position();
    if (isDashing && !wasDashing) Vibrate(0.1f, 0.1f);
    wasDashing = isDashing;
    StartRoutine(MakeStep());
}

// A low step holds him as well as a wall that is as high as he is.
bool HeroMovement::IsWallAt(float side) const {
    const Vec2 beside = {side * (initColliderSize.x + kNearWall) / 2, initColliderSize.y / 2};
    Ref<Collider> touched[1];
    return Physics::InBox(Vec2(Position()) + beside, {kNearWall, initColliderSize.y}, kWalls, touched) > 0;
}

// Does what comes right before and right after the physics, so that it doesn't matter how long a step is, nor how many
// of them a frame has.
Routine HeroMovement::MakeStep() {
    Vec2& velocity = thisRigidbody->velocity;
    const bool isOnFoot = FollowGround();
    letsGoFor -= Time::FixedDelta();
    if (letsGoFor > 0 && !isOnGround) velocity.x = letsGo;
    fallSpeed = -velocity.y;
    // The physics falls all the way as fast as at the step's end. With half of the pull put off, a flight is one curve.
    const float pull = Physics::kGravity * thisRigidbody->gravityScale * Time::FixedDelta();
    if (!isOnFoot) velocity.y += pull / 2;
    const Vec2 wanted = velocity - Vec2(0, pull);

    co_await NextFixedStep();
    // A corner that is flush with a wall can hold up who falls along it, as that of a closed door does.
    if (!isOnGround && wanted.y < 0 && velocity.y - wanted.y > kStill && (IsWallAt(1) || IsWallAt(-1))) {
        letsGo = IsWallAt(1) ? -kLetsGo : kLetsGo;
        letsGoFor = kLetsGoFor;
    }
    const bool isSteered = isInControl && !isDead && !isUsingRope && timeSinceWasHit > 0;
    if (isSteered) {
        if ((!isOnGround || wasWallAssistUsed) && !blockVerticalVelocityModification)
            velocity.y = RiseAlongWall(velocity, wanted);
        velocity.x = wanted.x; // the frame's command holds for all of its steps
    }
    if (std::abs(velocity.y - wanted.y) < kStill) {                                 // nothing stopped it
        if (isOnFoot) climbSpeed = -footing.normal.x / footing.normal.y * wanted.x; // it has been set down
        velocity.y = isOnFoot ? climbSpeed : wanted.y - pull / 2;
    }
    if (isDead) co_return;

    // The next keys find the hero where it has arrived.
    if (velocity.y <= kStill) ChooseFloorsToStandOn();
    FindGround();
    if (isStomping && isOnGround) StompPlayer();
    UpdateGravity();
}

// Returns how fast a hero rises who wanted to go one way and was turned by rock. An overhang would turn its run into a
// fall, and the edge of a ledge into a throw, anew in each step: the more frames, the more.
float HeroMovement::RiseAlongWall(Vec2 turned, Vec2 wanted) {
    const Vec2 lost = wanted - turned;
    if (lost.x * wanted.x <= kStill) return turned.y;
    if (lost.y < 0) return std::min(turned.y, std::max(0.f, wanted.y));
    return lost.y < std::abs(lost.x) && turned.y > kCreeps ? wanted.y : turned.y;
}

// Whoever is pressed against a wall still creeps a little.
bool HeroMovement::HasMoved() const {
    return std::abs(Position().x - previousPosition.x) > kCreeps * Time::FixedDelta();
}

void HeroMovement::Land() {
    const bool isHard = std::min(thisRigidbody->velocity.y, -fallSpeed) < kHardLanding;
    if (timeWasNotOnGround <= 0 || !isOnGround || !isHard || isStomping || movingUpBlockedOnSmallPlatform) return;
    if (timeSinceAlignedWithGround <= 0.1f || alignWithGround) return;
    ShowEffect(fxPlayerLand, Position() + Vec3(0, -0.3f), fxLandPoolIdx);
    if (soundLand) soundLand->Play();
    Vibrate(0.075f, 0.02f, 0.1f);
    anim->SetTrigger(movementInput == 0 ? "Land" : "LandMove");
    upperBodyAnimator->SetTrigger("Land");
}

void HeroMovement::UpdateAirTime() {
    timeWasNotOnGround += Time::FixedDelta();
    if (isOnGround) {
        timeWasNotOnGround = 0;
        wasAirDashSinceGrounded = false;
        const Vec2 velocity = thisRigidbody->velocity;
        upperBodyAnimator->SetBool("Idle", std::abs(velocity.y) <= 0.2f && std::abs(velocity.x) <= 0.2f &&
                                               std::abs(movementInput) < 0.2f);
        return;
    }
    const bool hangsInOpening = wantsToLeaveLevel || wantedToLeaveLevel;
    if (timeWasNotOnGround > kGrace && jumpCountNow == 0 && !hangsInOpening) jumpCountNow = 1;
    if (isDashing) wasAirDashSinceGrounded = true;
    upperBodyAnimator->SetBool("Idle", false);
}

void HeroMovement::UpdateJumpAndFall() {
    ignoreFallTime -= Time::FixedDelta();
    const bool isFree = !isOnGround && !movingUpBlockedOnSmallPlatform && ignoreFallTime <= 0;
    const bool isAssisted = wasWallAssistUsed || timeSinceWallAssistUsed <= kAssistPause;
    const bool isRising = thisRigidbody->velocity.y > 0;
    const bool falls = isFree && !isRising && !isAssisted;
    const bool jumps = isFree && isRising && (!isAssisted || wasJumpFallPreviouslySet);
    SetOnFigure("Fall", falls);
    SetOnFigure("Jump", jumps);
    wasJumpFallPreviouslySet = falls || jumps;
}

void HeroMovement::PlayFootsteps() {
    timeToNextFootstepSound += Time::FixedDelta() * (isDashing ? 2.f : 1.f);
    if (std::abs(movementInput) <= 0.4f || !isOnGround || isCrouching || timeToNextFootstepSound <= kStepTime) return;
    PlayAudioFootsteps();
    timeToNextFootstepSound = 0;
}

void HeroMovement::PlayAudioFootsteps() {
    if (!soundFootsteps) return;
    soundFootsteps->Play();
    soundFootsteps->SetParameter("Footsteps_Run", isDashing ? 1 : 0);
}

void HeroMovement::FlipIfNeeded() {
    if (playerWeaponController->wasInCombatRecently() && crosshair) {
        // A stick's crosshair stands before the muzzle, which is behind him while he aims straight up.
        const float ahead = usesPad ? crosshair->LastPadInput().x : crosshair->Position().x - Position().x;
        const float most = usesPad ? kStickTurnsAt : kTurnsAt;
        if (facingRight ? ahead < -most : ahead > most) Flip();
    } else if (movementInput != 0 && (movementInput > 0) != facingRight) {
        Flip();
    }
}

void HeroMovement::Flip() {
    facingRight = !facingRight;
    if (!anim) return;
    Vec3 scale = anim->Object().LocalScale();
    scale.x = std::copysign(scale.x, facingRight ? 1.f : -1.f);
    anim->Object().SetLocalScale(scale);
}

Routine HeroMovement::loseHorizontalControl(float time) {
    horizontalControl = false;
    co_await Seconds(time);
    horizontalControl = true;
}

void HeroMovement::PrepareMovement() {
    groundCheckPoints.clear();
    for (const char* name : {"GroundCheck_01", "GroundCheck_02", "GroundCheck_03"})
        if (Ref<SceneObject> point = Object().FindChild(name)) groundCheckPoints.push_back(point);
    ceilingCheck = Object().FindChild("CeilingCheck");
    whatIsGround = LayerMask{"Default", "CollisionOneWay"};
    oneWayMask = LayerMask{"CollisionOneWay"};
    dashAdd = Object().FindChild("DashAdd");
    stompAdd = Object().FindChild("StompAdd");
    for (const Ref<SceneObject>& lines : {dashAdd, stompAdd}) ShowSpeedLines(lines, false);
    dashAnimator = FindOn<Animator>(Object(), "Dash");
    stompAnimator = FindOn<Animator>(Object(), "Stomp");
    if (hasBeenInitialized) return; // later these may be those of a dash or a crouch
    if (playerCenter) centerPointPosition = playerCenter->LocalPosition();
    if (thisRigidbody) originalGravityScale = thisRigidbody->gravityScale;
    if (!thisCollider || !playerTrigger) return;
    initColliderOffset = thisCollider->offset;
    initColliderSize = thisCollider->size;
    initTriggerOffset = playerTrigger->offset;
    initTriggerSize = playerTrigger->size;
}

void HeroMovement::StopMoving() {
    if (thisRigidbody) thisRigidbody->velocity = {};
    StopDash();
    isDashingAllowed = 0;
    isStomping = movingUpBlockedOnSmallPlatform = false;
    horizontalControl = true;
    ShowSpeedLines(stompAdd, false);
    if (stompAnimator) stompAnimator->SetBool("Visible", false);
    for (const Ref<Animator>& air : {dashAnimator, stompAnimator}) // it must not fade where the hero is put next
        if (air) air->CrossFade("Hidden", 0);
    if (anim) anim->SetBool("Stomp", false);
    ChangeUpperBodyStompGroup(false);
}

void HeroMovement::ResetMovement() {
    StopMoving();
    velocityWhenPaused = {};
    oneWayPlatformFallingTime = std::min(oneWayPlatformFallingTime, 0.f);
    wasWallAssistUsed = false;
    timeSinceWallAssistUsed = 0;
    wasOneWayAssistUsed = stopAtOneWayPlatform = false;
    oneWayPassingHeight = lastOneWayPassingHeight = kNowhere;
    Object().SetLocalRotation(Rotation(0));
    if (animParent) animParent->SetLocalRotation(Rotation(0));
    if (playerWeaponController) // who never took part has none yet
        playerWeaponController->timeSinceWasInCombat = playerWeaponController->timeSinceWasShooting = 999;
}

Vec3 HeroMovement::GetWorldPositionOnPlane(Vec3 screenPosition, float z) {
    return Camera::Main()->ScreenToWorld(screenPosition, z);
}

Vec3 HeroMovement::predictFallPosition(bool withAssist, float t) const {
    const Vec2 velocity = thisRigidbody->velocity;
    const float assist = withAssist ? movementInput * edgeAssistMaxVelocity : 0;
    const float gravity = -Physics::kGravity * thisRigidbody->gravityScale;
    return Position() +
           Vec3(movementInput * 0.55f + (velocity.x + assist) * t, velocity.y * t + 0.5f * gravity * t * t);
}

float HeroMovement::SpeedToRise(float height) const {
    return std::sqrt(std::max(height, 0.f) * thisRigidbody->gravityScale * 2 * Physics::kGravity);
}

void HeroMovement::UpdateBetweenSteps() {
    UpdateGravity();
    playerCenter->SetLocalPosition(centerPointPosition * (isCrouching ? 0.5f : 1));
    timeSinceLastJump += Time::Delta();
    timeSinceWasHit += Time::Delta();
    if (isOnGround || thisRigidbody->velocity.y > 0) jumpPeakHeight = Position().y;
    if (fxGroundDash) {
        const bool isDashingOnGround = isDashing && isOnGround;
        if (isDashingOnGround != fxGroundDash->IsPlaying())
            isDashingOnGround ? fxGroundDash->Play() : fxGroundDash->Stop();
    }
    CheckStopAtOneWayPlatform();
    UpdateCollider();
    wantedToLeaveLevel = std::exchange(wantsToLeaveLevel, false);
}

// A jump that has begun goes on as high and as far as it would have.
void HeroMovement::SetPace(float pace) {
    thisRigidbody->velocity *= pace / bulletTimeModifier;
    bulletTimeModifier = pace;
    UpdateGravity();
}

void HeroMovement::UpdateGravity() {
    const bool isFloating = isStomping || (isDashing && !wasWallAssistUsed);
    thisRigidbody->gravityScale = isFloating ? 0 : originalGravityScale * bulletTimeModifier * bulletTimeModifier;
}
COMPONENT(HeroMovement)
