#pragma once
#include "hero/hero_body.h"

class DamageableObjectEnemy;
class SoundEventEmitter;

// How a hero moves. Each frame Platformer2DUserControl calls ProcessInput. Each fixed step UpdateMovements finds the
// ground and moves the hero; both are in running.cpp. The dash, the stomp, one-way floors, dust and the assists, which
// forgive near misses, have a file each.
class HeroMovement : public HeroBody {
public:
    // Running and jumping.
    bool facingRight = true;
    float movementInput = 0; // from -1 to 1; on the ground nothing in between but 0
    bool jumpInput = false, isCrouching = false;
    bool isOnGround = false, isOnOneWayCollision = false; // the second: on a one-way floor
    bool didActuallyJump = false;
    int jumpCountNow = 0;                // since the ground was left
    float oneWayPlatformFallingTime = 0; // above 0: dropping through floors; below 0: minus the seconds since
    std::vector<Ref<SceneObject>> groundCheckPoints; // below the middle, the left and the right of the feet
    Vec3 previousPosition;                           // in the last step
    Ref<SoundEventEmitter> soundCrouch;
    void ProcessInput(float move, bool crouch, bool jump, bool jetpack, bool fallFromOneWayPlatform, bool jumpCancel,
                      bool isDashInput);
    bool isGroundedNow() const { return isOnGround; }
    Ref<Collider> Floor() const { return isOnGround ? standsOn : nullptr; }
    void FlipIfNeeded();
    void Flip();
    void ResetMovement();     // call after the hero was placed somewhere else
    void SetPace(float pace); // how much faster than the world it moves
    Routine loseHorizontalControl(float time);
    static Vec3 GetWorldPositionOnPlane(Vec3 screenPosition, float z);

    // What other things do to it.
    Vec2 externalHitVelocity; // of the last hit
    float timeSinceWasHit = 999;
    bool isUsingRope = false, doWeaponKnockback = false;
    bool blockVerticalVelocityModification = false;             // launched: releasing jump does not cut the rise
    bool wantsToLeaveLevel = false, wantedToLeaveLevel = false; // set by an entrance in every frame
    Vec2 velocityWhenPaused;

    // The dash.
    bool isDashing = false;
    int isDashingAllowed = 0;                    // the dashes begun since it last stood on the ground
    int dashDirection = 1, dashDirectionNow = 0; // of the next and of the current dash; 1 is right
    Ref<SceneObject> dashAdd;
    Ref<Animator> dashAnimator;
    Ref<ParticleSystem> fxGroundDash;
    void StartDash();
    void CountDash() { ++isDashingAllowed; }
    void RenewDashes() { isDashingAllowed = 0; }
    bool HasJustJumped() const { return timeSinceLastJump == 0; }         // in this frame
    bool IsThrownUp() const { return blockVerticalVelocityModification; } // until he falls again
    void StopDash();

    // The stomp.
    bool isStomping = false;
    float stompTimeLeft = 2;
    Ref<Animator> stompAnimator;
    void StartStomp();
    void MovePlayerToCloseEnemyWhileStomping();
    void StompPlayer();
    static constexpr bool kWithShake = true, kWithoutShake = false;
    static constexpr bool kWithShockwave = true, kWithoutShockwave = false;
    void StopStompPlayer(bool doShake, bool doShockwave);

    // The assists.
    bool wasWallAssistUsed = false, wasEdgeAssistUsed = false, wasUpAssistVelocityUsed = false; // they are at work
    float edgeAssistVelocity = 0, jumpDownAssistVelocity = 0;
    bool alignWithGround = false;      // puts it on the ground below before the next picture
    bool stopAtOneWayPlatform = false; // lifts it into a room from below
    float stopAtOneWayPlatformTime = 0;
    float singleStepJumpHeight = 1.2f;
    bool movingUpBlockedOnSmallPlatform = false;
    bool IsOnWayUpWall() const { return wasWallAssistUsed; }                  // with the help for that
    bool IsPushedOntoEdge() const { return wasEdgeAssistUsed; }               // which his fall would just miss
    bool IsCarriedIntoRoom() const { return stopAtOneWayPlatform; }           // from the one below
    bool IsDropping() const { return oneWayPlatformFallingTime > 0; }         // through one-way floors
    bool IsHoppingOverStep() const { return movingUpBlockedOnSmallPlatform; } // a low one that blocked him
    void MoveUpWhileBlockedByLowGround();
    void StopMovingUpWhileBlockedByLowGround();
    OPERATIONS(MoveUpWhileBlockedByLowGround, StopMovingUpWhileBlockedByLowGround)

    void RefreshPlayerSketchDebris(); // chooses the debris for a sketch room or a normal one

    FIELDS(facingRight, maxSpeed, jumpForce, airControl, airSpeed, jumpCount, whatIsGround, dashSpeed, dashTime,
           moveAnimationSpeedModifierWhileDash, stompSpeed, stompDebrisCount, stompDebris, fxPlayerMove, fxGroundDash,
           fxPlayerLand, fxStompLand, multipleJumpParticleSystem, soundFootsteps, soundDash, soundLand, soundLandStomp,
           soundJump, soundWallHit, soundCrouch, dashDistortScaledObjects)
    NEEDS("Graphics states: IdleToCrouch Crouch CrouchToMove CrouchToIdle CrouchDash_Front CrouchDash_Back",
          "Graphics states: AirDash_Front AirDash_Back", "children: CeilingCheck",
          "parameters: Move? MoveBack? Jump? Fall? Sprinting? AirDash_Front? AirDash_Back? CrouchDash_Front?",
          "parameters: CrouchDash_Back?")

    void FixedUpdate() override { UpdateMovements(); }
    void TriggerEntered(const Ref<Collider>& other) override;

protected:
    float originalGravityScale = 1;
    LayerMask whatIsGround, oneWayMask;
    Vec2 initColliderOffset, initColliderSize, initTriggerOffset, initTriggerSize;
    Ref<ParticleSystem> fxPlayerMove; // a child of the hero, with the comic book's dust

    void PrepareMovement();
    void FindGroundCheckPoints();
    void PrepareDust();
    void UseDustOfThisBook();
    void StopMoving();
    void UpdateMovementOnceAFrame();
    void UpdateEntranceUpAssist();
    void CheckAlignWithGround();

private:
    static constexpr float kNowhere = -std::numeric_limits<float>::infinity();
    static constexpr float kStill = 0.01f; // units a second: less is the solver's noise

    // Running and jumping.
    float maxSpeed = 10, jumpForce = 400, crouchSpeed = 0, airSpeed = 1;
    bool airControl = true, horizontalControl = true;
    int jumpCount = 1; // ground and air jumps together, without items
    Ref<SceneObject> ceilingCheck;
    float ceilingRadius = 0.01f;
    float timeWasNotOnGround = 0, timeSinceLastJump = 0, ignoreFallTime = 0;
    float lastUserJumpHeight = 0; // where the last jump began
    bool wasJumpFallPreviouslySet = false;
    float timeToNextFootstepSound = 0;
    Ref<SoundEventEmitter> soundFootsteps, soundJump, soundLand;
    Ref<ParticleSystem> multipleJumpParticleSystem; // a template
    bool MustStayCrouched() const;
    void CrouchAndRun(float move, bool crouch, bool isDashInput);
    void ShowCrouch(bool isHeadDown);
    bool IsCeilingLow() const;
    void UpdateMoveAnimation(bool isCrouched);
    void StopMoveAnimation();
    void ShowWalk(float forward);
    void Run(float move, bool crouch, bool isDashInput);
    void SlideOffRock();
    void SetSpeedSideways(float ownSpeed);
    float SpeedOfRun(float move, bool crouch, bool isDashInput) const;
    float PushOfLastHit() const;
    float SpeedInMelee(float speed) const;
    Vec2 CalculateKnockback() const;
    bool IsSteep(float aim) const;
    void RecoverOnGround(bool isJumpPressed);
    void RenewJumps();
    void JumpIfAsked(bool isPressed);
    bool IsFallingFreely() const;
    bool IsPressWaiting() const;
    bool MayJump() const;
    void ApplyJump();
    void EndMovesBeforeJump();
    void NoteJump();
    float SpeedOfJump() const;
    void CountJump();
    void ShowJumpInAir();
    void CutJump();
    float SpeedToRise(float height) const;
    void UpdateMovements();
    void HelpOverObstacles(bool isMoving);
    void ShowMovement(bool isMoving);
    void SpinInAir();
    bool HasLandedHard() const;
    bool HasFallenFreely() const;
    void NoteWhereFallBegins();
    void ForgetOlderHold();
    bool IsHeldByOpening() const { return wantsToLeaveLevel || wantedToLeaveLevel; } // in this frame or the last
    void ShowLanding();
    void UpdateAirTime();
    void ShowRest();
    void ShowJumpOrFall();
    void PlayFootsteps();
    void PlayAudioFootsteps();
    bool AimsBehind() const;
    void NoteUsualMeasures();
    void UpdateGravity();
    void UpdateCollider();
    void ShortenColliders(float fromBelow, float fromAbove);
    bool HasRoomToStretch() const;

    // A fixed step.
    float fallSpeed = 0;                     // downward, before the ground stopped it
    float letGoSpeed = 0, letGoTimeLeft = 0; // of a wall's corner: units a second, and seconds
    struct Step {
        bool isOnFoot;
        float pullAfterwards = 0; // the part of gravity's pull that comes only after the step
        Vec2 expected;            // the velocity after the step, if nothing is in the way
    };
    Routine MakeStep();
    Step BeginStep();
    Step BeginStepOnFoot();
    Step BeginStepInAir();
    void EndStep(const Step& step);
    void SetSpeedAfterFreeStep(const Step& step);
    void UpdateGroundAfterStep();
    bool HasMoved() const;
    bool IsWallAt(float side) const;
    bool IsHeldUpByCorner(Vec2 expected) const;
    void LetGoOfCorner();
    void MoveAwayFromCorner();
    bool IsSteered() const;
    void RestoreSteeredSpeed(Vec2 expected);
    static float RiseAlongRock(Vec2 turned, Vec2 expected);

    // The ground.
    struct Footing { // the highest ground below the feet
        bool isFound = false;
        Vec2 normal{0, 1};
        float gap = 0; // from the feet down to it
        Ref<Collider> ground;
        // Returns how fast somebody rises who runs along it.
        float ClimbSpeed(float runSpeed) const { return -normal.x / normal.y * runSpeed; }
        bool IsHigherThan(const Footing& other) const { return isFound && (!other.isFound || gap < other.gap); }
    };
    float groundedRadius = 0.2f;
    Footing footing;
    Ref<Collider> standsOn;
    float climbSpeed = 0; // upward along the slope it runs on
    Vec2 Feet() const { return groundCheckPoints.at(0)->Position(); }
    bool IsAnySolid(std::span<const Ref<Collider>> things) const;
    void UpdateGround();
    void UpdateFooting();
    void StandOnGround();
    void EndFlight();
    bool IsTakingOff() const;
    bool IsGroundBelow() const;
    bool IsGroundUnderMiddle() const;
    bool IsGroundUnderSide(float toSide) const;
    bool IsGroundUnderSoles() const;
    Footing FindFooting() const;
    Footing FindGroundBelowBox() const;
    Footing FindFootingAt(float toSide) const;
    Footing FindRampAhead() const;
    float HeightOfRamp(Vec2 corner, float side) const;
    float HeightOfRampTo(float topOfStep, float ahead) const;
    bool IsOnFoot() const;
    float SpeedAlongGround() const;
    float SpeedOntoGround() const;
    float PullOfStep() const;
    void SlowStompAboveGround();

    // One-way floors.
    bool wasOneWayAssistUsed = false;
    float oneWayPassingHeight = kNowhere, lastOneWayPassingHeight = kNowhere;
    float oneWayPassingParticleCooldown = 0;
    void CheckGround();
    void ForgetFloors();
    void RiseThroughFloors();
    void PassFloorsAbove();
    struct FloorAbove {
        float height = kNowhere;
        bool isNearlyReached = false; // by the hero's jump
        float speedOntoIt = 0;        // which he needs for that
    };
    void HelpOntoNextFloor();
    void ThrowOnto(const FloorAbove& floor);
    FloorAbove FindNextFloor() const;
    FloorAbove ChooseNextFloor(std::span<const RayHit> floors, size_t foot) const;
    bool HasPassedNextFloor() const;
    Vec2 FloorProbe(size_t foot) const;
    bool NearlyReaches(float speedToFloor) const;
    // Left of the press down onto a floor that he has passed; below 0 it is minus the seconds since.
    float& SecondsOfPress() { return oneWayPassingParticleCooldown; }
    void PressOntoPassedFloor();
    void StopOnPassedFloor();
    bool HasJumpedOnFromFloor();
    void FinishPassingFloor(float passedFloor);
    void LandOnPassedFloor();
    float FindFloorNearFeet() const;
    void ChooseFloorsToStandOn();
    void SetPassable(std::span<const RayHit> things, bool isPassable);
    std::span<const RayHit> FindBelow(Vec2 foot, std::span<RayHit> buffer) const;
    bool WantsThroughFloors() const;
    void DropIfAsked(bool isAsked);
    void DropThroughFloor();
    void BeginDrop();
    bool IsRightAboveFloor() const;

    // The dash.
    float dashSpeed = 30, dashTime = 0.1f, dashTimeLeft = 0, moveAnimationSpeedModifierWhileDash = 1.4f;
    bool wasDashing = false, wasAirDashSinceGrounded = false;
    std::vector<Ref<SceneObject>> dashDistortScaledObjects;
    float dashDistortionScaling = 0; // seconds of the dash, with which the air behind the hero stretches
    float wallHitSoundTimer = 0;
    Ref<SoundEventEmitter> soundDash, soundWallHit;
    void ShowDashStart();
    void ShowDashOnFigure();
    void ShowDashLines();
    void UpdateDashMotion();
    void ResetDashTime();
    void DashPlayer();
    static float DashTimeOfStep();
    void SetDashSpeed();
    void ProlongDashOverGap();
    bool IsOverGap() const;
    Vec2 LeadingFoot() const;
    void CountSecondsOfDash();
    void StretchAirBehind();
    void ShowDash(bool isMoving);
    void ShowDashAgainstWall();
    void ShowDashOverlay();
    void ShowMovingDash();
    static void StartAirDash(Animator& figure);
    static void ShowSpeedLines(const Ref<SceneObject>& lines, bool isShown);
    void ShowDashPose(AnimatorName front, AnimatorName back, bool isShown);
    void SetUnlessStriking(AnimatorName flag, bool value);

    // The stomp.
    float stompSpeed = 50, stompStartY = 0, jumpPeakHeight = 0;
    Ref<SceneObject> stompAdd, stompDebris;
    int stompDebrisCount = 10, stompDebrisPoolIdx = -1, fxStompPoolIdx = -1;
    Ref<ParticleSystem> fxStompLand; // a template
    Ref<SoundEventEmitter> soundLandStomp;
    void TurnStompAside(Vec2 wayToTarget);
    void StandOnPassedFloor();
    void PutOntoFloor(const RayHit& floor);
    void LandStomp();
    void LimitStomp();
    void StartShockwave();
    void ShowStomp(bool isShown);
    void ChangeUpperBodyStompGroup(bool stomp);
    void StompDebris();
    void StompDestroyDestruItems();
    void BreakThingsBeside(float side);
    void BreakByStomp(DamageableObjectEnemy& thing);
    void HitFromAbove(const Ref<DamageableObjectEnemy>& enemy);
    void KillByStomp(DamageableObjectEnemy& enemy);
    void Bounce();

    // The assists.
    float isBlockedByWallTime = 0;
    bool wasWallAssistFromGround = false, wallAssistFromDash = false;
    float wallAssistPositionYUsed = 0, wallAssistTargetPositionY = 0, wallAssistMovementIntent = 0,
          timeSinceWallAssistUsed = 0;
    float edgeAssistTimer = 0, edgeAssistMaxVelocity = 4.5f;
    float upAssistVelocity = 0, upAssistTargetPosition = 0;
    float timeSinceAlignedWithGround = 0;
    void CountAsPutHere() { timeSinceAlignedWithGround = 0; } // and not as fallen, so that no landing is shown
    void FixedUpdateWallAssist(bool isActuallyMoving);
    float WantedDirection() const;
    void UpdateBlockedTime(float direction, bool isActuallyMoving);
    bool MayClimbWall() const;
    bool NeedsHelpUpWall() const;
    void TryWallAssist(float direction);
    float SpeedToGetUpWall(float topHeight, bool isFromDash) const;
    void BeginWallAssist(float topHeight, bool isFromDash);
    void NoteStartOfWallAssist(float topHeight, bool isFromDash);
    void ContinueWallAssist();
    void EndWallAssist();
    bool IsBesideClimbedWall(Vec2 side) const;
    void StopAboveLedge(Vec2 side);
    bool IsInJumpOverWall() const;
    bool IsHelpedUpWall() const;
    void UpdateEdgeAssist();
    void ContinueEdgeAssist(bool fallsForward);
    void EndEdgeAssist();
    void HelpOntoMissedEdge();
    bool TryEdgeAssist(float seconds);
    void BeginEdgeAssist(float seconds, float shareOfPush);
    float LeastShareThatLands(Vec2 unaided, Vec2 pushed) const;
    RayHit FindLanding(Vec2 feet) const;
    bool LandsAt(Vec2 feet) const;
    bool HasLandedBy(Vec2 feet) const;
    void SlideIfBesideOpening();
    float WayToPeakOfJump() const;
    float TimeUntilLookingUp() const;
    Vec3 predictFallPosition(bool withAssist, float edgeAssistPredictionTime) const;
    void UpdateJumpDownAssist();
    bool IsBeforeLowStep() const;
    void CheckStopAtOneWayPlatform();
    bool IsAboveFloorOfRoom() const;
    void EndEntryFromBelow();
    void AlignWithGround();

    // Dust.
    Ref<ParticleSystem> fxPlayerLand; // a template
    int fxLandPoolIdx = -1, previouslyLoadedWorld = -1;
    Ref<SceneObject> dashDustTemplate; // the template of the current ground-dash dust
    void ReplaceDustOfOtherBook();
    void ReplaceDust(Ref<ParticleSystem>& effect, const Ref<SceneObject>& original);
    void TakeStompDebris(const Ref<SceneObject>& debris, bool endsWithRoom);
    void TakeDashDust(const Ref<SceneObject>& dust);
    void ShowRunDust();
    void ShowGroundDashDust();
};
