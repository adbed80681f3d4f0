// The assists that forgive near misses. Each watches for one kind of miss and adds the missing movement.
#include "common/current.h"
#include "core/settings/game_options.h"
#include "engine/animation/animator.h"
#include "engine/log.h"
#include "engine/physics/body.h"
#include "engine/time.h"
#include "hero/movement/hero_movement.h"
#include "hero/platformer_2d_user_control.h"
#include "npcs/interactable_item.h"
#include "world/level.h"
#include "world/reach/hero_measures.h"

namespace {
// Help up a wall whose top is nearly in reach.
constexpr float kWallBeside = 2;                   // units: no longer a wall when it is farther away
constexpr float kDoorAhead = 6;                    // units in which a door or a trap ahead keeps him from stopping
constexpr float kBlockedTime = 0.02f;              // seconds of running against it
constexpr float kReachAbove = 1.2f;                // above the head: higher tops are out of reach
constexpr float kFreeAhead = 3, kLedgeAway = 2.9f; // units: a column of two is still a ledge
constexpr float kLedgeBelow = 5;                   // units from the probe down to the lowest ledge
constexpr float kLowestLedge = 0.1f;               // units above the feet
constexpr float kClearOfTop = 0.2f;                // units that the feet rise above the top
constexpr float kSpeedFromGround = 29;             // units a second
constexpr float kFreshJump = 0.15f;                // seconds in which a jump still goes on by itself
constexpr float kInReachOfJump = 1.5f;             // units below the top: a jump from there needs no help

// Help onto an edge that a fall would just miss.
constexpr float kLookAhead[] = {0.15f, 0.35f, 0.55f};    // seconds
constexpr float kLookEvery = 0.0025f;                    // seconds
constexpr float kRoundingOfStep = 1e-4f;                 // seconds
constexpr float kSmallerShares[] = {0.25f, 0.5f, 0.75f}; // of the help, if that is enough

// Help past the edge of an opening above the head.
constexpr float kHalfWidth = hero_measures::kWidth / 2, kHeight = hero_measures::kHeight;
constexpr float kCrouch = 1;                               // units by which it lowers the head
constexpr float kDashLiftsFeet = 0.5f;                     // units
constexpr float kFastestSlide = 15;                        // units a second: more would be seen
constexpr float kSoonest = 0.05f;                          // seconds until the head is there
constexpr float kTakeOff = 1 / 30.f, kReaction = 1 / 60.f; // seconds until it looks up, and until it slides
constexpr float kLeastRoom = 1;                            // units between the head and the rock
constexpr float kClearOfRock = 0.02f;                      // units
constexpr float kBesideEdge = 0.94f;                       // units from the edge to the middle of a hero who fits
constexpr float kLongestFrame = 1 / 30.f;                  // seconds

constexpr float kSlideOffSpeed = 20; // units a second, from solid ground onto a floor to drop through
constexpr float kLongestEntry = 2;   // seconds of the lift into a room from below
constexpr float kEntrySpeed = 10;
constexpr float kDeepestFloor = 100;  // units below the feet
constexpr float kRoomEdge = 1;        // units: so high is the edge of a room, below which all is rock
constexpr float kStopEntry = 1111.5f; // so many times slower: it hangs for a moment
constexpr float kShin = 0.3f;
constexpr float kDeepestRoom = 110;                                  // units
constexpr float kStepLift = 30, kStepEnd = 2;                        // units a second, up a step and at its top
constexpr float kStepWithoutLanding = 0.5f, kStepWithoutFall = 0.2f; // seconds

float Sign(float value) {
    if (value == 0) return 0;
    return value > 0 ? 1 : -1;
}

// Returns true for doors, exits and traps. Things that a hero can use are none, so he may be lifted to them.
bool IsDoorOrTrap(const Ref<Collider>& thing) {
    return thing && !thing->GetComponent<InteractableItem>();
}

bool IsDoorOrTrapAround(Vec2 place) {
    Ref<Collider> touched[8];
    const int count = Physics::InBox(place + Vec2(0, 1), {4, 4}, LayerMask{"Player_Triggers"}, touched);
    return std::any_of(touched, touched + count, IsDoorOrTrap);
}

bool IsDoorOrTrapAhead(Vec2 center, Vec2 feet, Vec2 side) {
    const LayerMask doorsAndTraps{"Player_Triggers"};
    return IsDoorOrTrap(Physics::Ray(center, side, kDoorAhead, doorsAndTraps).collider) ||
           IsDoorOrTrap(Physics::Ray(feet + Vec2(0, 1), side, kDoorAhead, doorsAndTraps).collider);
}

// Returns the top of the wall on that `side`, or no hit when it is too high, or too low to be a wall.
RayHit FindWallTop(Vec2 head, Vec2 feet, Vec2 side) {
    const Vec2 highest = head + Vec2(0, kReachAbove);
    const bool isTooHigh = bool(Physics::Ray(highest, side, kFreeAhead, kWalls));
    if (isTooHigh) return {};
    // Where the wall is at least a narrow ledge, this ray meets it from above.
    const RayHit top = Physics::Ray(highest + side * kLedgeAway, {0, -1}, kLedgeBelow, kWalls);
    const bool isHighEnough = top && top.point.y >= feet.y + kLowestLedge;
    return isHighEnough ? top : RayHit();
}

// A sideways push for a hero who would hit his head beside an opening.
struct Slide {
    float velocity = 0; // 0 when there is none
    float target = 0;   // x of the hero where it ends
};

// Returns the side of the rock that the head would hit at `corner`. It is looked for from inside the opening, which is
// on that `side` of the corner.
RayHit FindEdgeOfRock(Vec2 corner, float side) {
    constexpr float kIntoOpening = 2, kAboveCorner = 1, kWidestRock = 3; // units
    return Physics::Ray(corner + Vec2(side * kIntoOpening, kAboveCorner), {-side, 0}, kWidestRock, kWalls);
}

// Returns whether a hero's head can go this way past the rock in so many seconds, and so slowly that his player doesn't
// see the help.
bool CanSlide(Vec2 way, float seconds) {
    const bool isRockTooNear = way.y <= kLeastRoom || seconds <= kSoonest;
    const bool goesMoreAsideThanUp = std::abs(way.y / way.x) <= 1;
    const bool isTooFast = std::abs(way.x / seconds) >= kFastestSlide;
    return !isRockTooNear && !goesMoreAsideThanUp && !isTooFast;
}

// Returns how fast the head of a rising hero must go aside to be past the rock in time, or 0 if it can't. `way` leads
// there, and `delay` is the time until he may begin.
float SpeedPastRock(Vec2 way, float riseSpeed, float delay) {
    const float secondsToRock = way.y / riseSpeed;
    // The same openings are in reach at any frame rate, because this doesn't count with the real length of a frame.
    const bool isInReach = CanSlide(way, secondsToRock - kReaction - delay);
    const float secondsOfSlide = secondsToRock - std::min(Time::Delta(), kLongestFrame); // it begins in the next frame
    return isInReach ? way.x / secondsOfSlide : 0;
}

// Returns how a hero whose head would hit rock at `corner` slides past the `edge` of that rock.
Slide FindSlide(Vec2 feet, float riseSpeed, float delay, Vec2 corner, const RayHit& edge) {
    if (!edge || edge.point.x == corner.x) return {};
    const float asideToEdge = edge.point.x - corner.x, upToRock = corner.y - feet.y - kHeight;
    const float side = Sign(asideToEdge); // 1 if he slides to the right
    const Vec2 wayOfHead = {asideToEdge + side * kClearOfRock, upToRock - kClearOfRock};
    return {.velocity = SpeedPastRock(wayOfHead, riseSpeed, delay), .target = edge.point.x + side * kBesideEdge};
}

// Looks for rock in the way of both sides of the head, for the rest of the jump. Rock before only one of them has an
// opening beside it.
Slide FindSlideIntoOpening(Vec2 feet, Vec2 velocity, float wayToPeak, float delay) {
    const RayHit right = Physics::Ray(feet + Vec2(kHalfWidth, kHeight), velocity, wayToPeak, kWalls);
    const RayHit left = Physics::Ray(feet + Vec2(-kHalfWidth, kHeight), velocity, wayToPeak, kWalls);
    constexpr float kToRight = 1, kToLeft = -1;
    if (left && !right) return FindSlide(feet, velocity.y, delay, left.point, FindEdgeOfRock(left.point, kToRight));
    if (right && !left) return FindSlide(feet, velocity.y, delay, right.point, FindEdgeOfRock(right.point, kToLeft));
    return {};
}
}

// Called in every fixed step, with whether the hero moved in the last one. Helps him up a wall against which he runs,
// if its top is nearly in reach.
void HeroMovement::FixedUpdateWallAssist(bool isActuallyMoving) {
    if (IsOnWayUpWall()) return ContinueWallAssist();
    timeSinceWallAssistUsed += Time::FixedDelta();
    const float direction = WantedDirection();
    UpdateBlockedTime(direction, isActuallyMoving); // on which NeedsHelpUpWall depends
    const bool isAllowed = GameOptions::FindInstance()->wallAssistEnabled;
    if (isAllowed && NeedsHelpUpWall()) TryWallAssist(direction);
}

// Returns to which side the hero shall go. As long as the button for a dash is held, that leads him.
float HeroMovement::WantedDirection() const {
    const bool isDashHeld = userControl->wasDashInput;
    return isDashHeld ? float(dashDirection) : movementInput;
}

// Counts in `isBlockedByWallTime` for how many seconds the hero has been running against a wall without turning.
void HeroMovement::UpdateBlockedTime(float direction, bool isActuallyMoving) {
    const bool isSameDirection = direction == wallAssistMovementIntent; // as in the last step
    const float secondsBefore = isSameDirection ? isBlockedByWallTime : 0;
    const bool isBlocked = direction != 0 && !isActuallyMoving && MayClimbWall();
    isBlockedByWallTime = isBlocked ? secondsBefore + Time::FixedDelta() : 0;
    wallAssistMovementIntent = direction; // in which the wall is, also for ContinueWallAssist
}

bool HeroMovement::MayClimbWall() const {
    const bool wasJustHelped = timeSinceWallAssistUsed <= Time::FixedDelta();
    return !isStomping && !userControl->crouch && !wasJustHelped && !IsHeldByOpening();
}

// Returns true when the hero has run against a wall for long enough. Whoever only falls past it isn't helped.
bool HeroMovement::NeedsHelpUpWall() const {
    const bool runsOrDashes = isOnGround || wasDashing || wasAirDashSinceGrounded;
    const bool isFalling = thisRigidbody->velocity.y <= 0;
    if (!runsOrDashes && isFalling) return false;
    const bool isThrownUp = !runsOrDashes && !didActuallyJump; // and soon past the wall
    const float moreThanOneStep = std::max(kBlockedTime, Time::FixedDelta());
    const float secondsNeeded = isThrownUp ? kBlockedTime : moreThanOneStep;
    return isBlockedByWallTime > secondsNeeded / bulletTimeModifier;
}

// Helps the hero up the wall before him, unless a door or a trap is up there.
void HeroMovement::TryWallAssist(float direction) {
    const RayHit top = FindWallTop(playerTop->Position(), Feet(), {Sign(direction), 0});
    if (!top || IsDoorOrTrapAround(top.point)) return;
    const bool isFromDash = isDashing || wasDashing;
    const float speedNeeded = SpeedToGetUpWall(top.point.y, isFromDash);
    float& riseSpeed = thisRigidbody->velocity.y;
    const bool isInJump = !isOnGround && !isFromDash;
    if (isInJump && riseSpeed >= speedNeeded) return; // he gets up by himself
    riseSpeed = std::max(riseSpeed, speedNeeded);
    BeginWallAssist(top.point.y, isFromDash);
}

// Returns how fast the hero is sent up a wall. In flight it is just enough for this wall. From the ground, or out of a
// dash, he is thrown up until StopAboveLedge stops him.
float HeroMovement::SpeedToGetUpWall(float topHeight, bool isFromDash) const {
    if (isFromDash) return dashSpeed * bulletTimeModifier;
    if (isOnGround) return kSpeedFromGround * bulletTimeModifier;
    return SpeedToRise(topHeight - Feet().y + kClearOfTop);
}

// From now on ContinueWallAssist watches the hero on his way up the wall, until he is over the top.
void HeroMovement::BeginWallAssist(float topHeight, bool isFromDash) {
    wasWallAssistUsed = true; // for as long as he is on his way
    NoteStartOfWallAssist(topHeight, isFromDash);
    jumpCountNow = 0;                       // he may jump on from up there
    if (isOnGround) didActuallyJump = true; // because he leaves the ground as by a jump
    UpdateGravity();                        // a dash had none, but on his way up a wall he has his weight
}

// Remembers how the hero's way up the wall has begun, and how high it leads. The end of the help depends on that.
void HeroMovement::NoteStartOfWallAssist(float topHeight, bool isFromDash) {
    wallAssistFromDash = isFromDash;
    wasWallAssistFromGround = isOnGround;
    wallAssistPositionYUsed = Position().y;
    wallAssistTargetPositionY = topHeight;
}

// Called while the hero is on his way up. The help ends when he is over the top, or stands again where he was.
void HeroMovement::ContinueWallAssist() {
    if (isDashing) StopDash();
    const Vec2 side{Sign(wallAssistMovementIntent), 0}; // on which the wall was when the help began
    const bool isOverTop = !IsBesideClimbedWall(side);
    const bool hasFallenBack = isOnGround && std::abs(thisRigidbody->velocity.y) <= kStill;
    if (isOverTop) {
        StopAboveLedge(side);
        isBlockedByWallTime = 0; // no wall is before him any more
    }
    if (isOverTop || hasFallenBack) EndWallAssist();
}

void HeroMovement::EndWallAssist() {
    wasWallAssistUsed = false;
    timeSinceWallAssistUsed = 0;
}

// Returns whether the wall up which the hero is helped is still on that `side` of him.
bool HeroMovement::IsBesideClimbedWall(Vec2 side) const {
    const bool risesToTop = thisRigidbody->velocity.y > 0 && Feet().y < wallAssistTargetPositionY;
    if (risesToTop) return true; // also if the rock hangs in the air, and only his head is beside it yet
    return Physics::Ray(playerCenter->Position(), side, kWallBeside, kWalls) ||
           Physics::Ray(Feet(), side, kWallBeside, kWalls);
}

// Called when the hero has been helped up a wall. If that has thrown him up, faster than he needed, he stops here and
// steps onto the ledge. He flies on when a door or a trap is ahead, or when he has jumped there himself.
void HeroMovement::StopAboveLedge(Vec2 side) {
    const bool wasThrownUp = wasWallAssistFromGround || wallAssistFromDash;
    const bool hasRisen = Position().y > wallAssistPositionYUsed; // which is where the help began
    const bool fliesOn = IsInJumpOverWall() || IsDoorOrTrapAhead(playerCenter->Position(), Feet(), side);
    if (wasThrownUp && hasRisen && !fliesOn) thisRigidbody->velocity.y = 0;
}

// Returns whether the hero has just begun a jump that would have got him up the wall without help.
bool HeroMovement::IsInJumpOverWall() const {
    const bool hasJustJumped = timeSinceLastJump <= kFreshJump;
    const float whereJumpBegan = lastUserJumpHeight;
    return hasJustJumped && whereJumpBegan >= wallAssistTargetPositionY - kInReachOfJump;
}

// Called in every fixed step. Pushes a hero on who falls and would just miss an edge.
void HeroMovement::UpdateEdgeAssist() {
    const bool fallsForward = !isOnGround && thisRigidbody->velocity.y < 0 && movementInput != 0;
    if (IsPushedOntoEdge()) ContinueEdgeAssist(fallsForward);
    if (fallsForward && !IsPushedOntoEdge()) HelpOntoMissedEdge(); // at once, also when a push has just ended
}

// Ends the push when its time is over, and when the hero has landed, stopped or turned.
void HeroMovement::ContinueEdgeAssist(bool fallsForward) {
    edgeAssistTimer -= Time::FixedDelta();
    const bool hasTurned = edgeAssistVelocity * movementInput < 0;
    if (!fallsForward || hasTurned || edgeAssistTimer <= 0) EndEdgeAssist();
}

void HeroMovement::EndEdgeAssist() {
    wasEdgeAssistUsed = false;
    edgeAssistVelocity = 0;
    thisRigidbody->gravityScale = originalGravityScale;
}

// Looks a short, a medium and a long time ahead, and begins the help for the first edge that the hero would just miss.
void HeroMovement::HelpOntoMissedEdge() {
    // No moment until the next step may be left out, or the hero would meet other edges at other frame rates.
    const float untilNextStep = Time::FixedDelta() - kRoundingOfStep;
    for (float seconds : kLookAhead)
        for (float later = 0; later < untilNextStep; later += kLookEvery)
            if (TryEdgeAssist(seconds + later)) return;
}

// Begins the help if only that gets the hero onto ground after so many seconds. Returns whether it does.
bool HeroMovement::TryEdgeAssist(float seconds) {
    const Vec2 unaided = predictFallPosition(/*withAssist=*/false, seconds),
               pushed = predictFallPosition(/*withAssist=*/true, seconds);
    const bool needsHelp = LandsAt(pushed) && !HasLandedBy(unaided);
    if (needsHelp) BeginEdgeAssist(seconds, LeastShareThatLands(unaided, pushed));
    return needsHelp;
}

// From now on Run adds `edgeAssistVelocity` to the hero's speed, for so many seconds.
void HeroMovement::BeginEdgeAssist(float seconds, float shareOfPush) {
    wasEdgeAssistUsed = true; // until EndEdgeAssist
    edgeAssistTimer = seconds;
    edgeAssistVelocity = movementInput * edgeAssistMaxVelocity * shareOfPush;
    thisRigidbody->gravityScale = originalGravityScale; // he falls as usual meanwhile
}

// Returns how much of the push is enough to get the hero onto the ground that the whole of it reaches.
float HeroMovement::LeastShareThatLands(Vec2 unaided, Vec2 pushed) const {
    for (float share : kSmallerShares)
        if (LandsAt(Lerp(unaided, pushed, share))) return share;
    return 1;
}

RayHit HeroMovement::FindLanding(Vec2 feet) const {
    return Physics::Ray(feet, {0, -1}, 1, oneWayMask | kWalls);
}

bool HeroMovement::LandsAt(Vec2 feet) const {
    const RayHit ground = FindLanding(feet);
    return ground && ground.distance > 0; // feet that are in the ground would have landed before
}

// Returns whether a fall that would lead the feet there meets ground, also if that is a little above them.
bool HeroMovement::HasLandedBy(Vec2 feet) const {
    return FindLanding(feet) || FindLanding(feet + Vec2(0, kShin));
}

// Called once a frame. Slides a hero who jumps beside an opening above him into it, so that he doesn't hit his head:
// Run adds `upAssistVelocity` to his speed.
void HeroMovement::UpdateEntranceUpAssist() {
    const bool isJumping = !isOnGround && jumpInput && thisRigidbody->velocity.y > 0;
    if (isJumping) SlideIfBesideOpening();
    const bool isStillOnWay = (upAssistTargetPosition - Position().x) * upAssistVelocity > 0;
    if (isJumping && isStillOnWay) return;
    upAssistVelocity = 0;
    wasUpAssistVelocityUsed = false;
}

// If the hero would hit his head beside an opening, he slides there from now on. Else an earlier slide goes on.
void HeroMovement::SlideIfBesideOpening() {
    const Slide found =
        FindSlideIntoOpening(Position(), thisRigidbody->velocity, WayToPeakOfJump(), TimeUntilLookingUp());
    if (found.velocity == 0) return;
    upAssistVelocity = found.velocity;
    upAssistTargetPosition = found.target;
    wasUpAssistVelocityUsed = true; // for as long as he slides
}

// Returns how far it is, straight along his velocity, up to the height at which the hero will stop rising.
float HeroMovement::WayToPeakOfJump() const {
    const Vec2 velocity = thisRigidbody->velocity;
    return velocity.Length() * velocity.y / (2 * thisRigidbody->gravityScale * Physics::kGravity);
}

// A jump from the ground looks for openings a moment after it began. Short steps notice earlier that the feet have left
// the ground, and without this moment they would find more openings than long ones.
float HeroMovement::TimeUntilLookingUp() const {
    const bool isFromGround = timeWasNotOnGround < timeSinceLastJump;
    return isFromGround ? std::max(0.f, kTakeOff - (timeSinceLastJump - Time::Delta())) : 0;
}

// A hero who crouches on a floor, but with one foot on rock, is moved off the rock, so that he can drop.
void HeroMovement::UpdateJumpDownAssist() {
    jumpDownAssistVelocity = 0;
    const bool wantsToDrop = isOnGround && isOnOneWayCollision && isCrouching;
    if (!wantsToDrop) return;
    const Vec3 half(thisCollider->size.x / 2, 0);
    const bool isLeftOnRock = bool(Physics::Ray(Position() - half, {0, -1}, hero_measures::kDropRoom, kWalls));
    const bool isRightOnRock = bool(Physics::Ray(Position() + half, {0, -1}, hero_measures::kDropRoom, kWalls));
    if (isLeftOnRock && !isRightOnRock) jumpDownAssistVelocity = kSlideOffSpeed;
    if (isRightOnRock && !isLeftOnRock) jumpDownAssistVelocity = -kSlideOffSpeed;
}

// Called once a frame. Carries a hero who has come from the room below up through the opening in the floor. He stops
// when there is something to stand on below him.
void HeroMovement::CheckStopAtOneWayPlatform() {
    if (!IsCarriedIntoRoom()) return;
    stopAtOneWayPlatformTime += Time::Delta(); // since he came through the opening
    const bool takesTooLong = stopAtOneWayPlatformTime > kLongestEntry;
    if (IsAboveFloorOfRoom() || takesTooLong) return EndEntryFromBelow();
    float& riseSpeed = thisRigidbody->velocity.y;
    riseSpeed = std::max(kEntrySpeed, riseSpeed);
}

// Returns true when the hero has something to stand on, at least a unit below his feet. The edge round the room is no
// floor.
bool HeroMovement::IsAboveFloorOfRoom() const {
    const Vec2 wellBelowFeet = Feet() + Vec2(0, -1);
    const RayHit ground = Physics::Ray(wellBelowFeet, {0, -1}, kDeepestFloor, whatIsGround);
    const std::shared_ptr<Level> room = CurrentRoom();
    const bool isEdgeOfRoom = ground && room && ground.point.y <= room->lowestColliderYPosition + kRoomEdge;
    return ground && !isEdgeOfRoom;
}

// Lets the hero hang in the air for a moment, and then drop onto the floor.
void HeroMovement::EndEntryFromBelow() {
    stopAtOneWayPlatform = false;
    thisRigidbody->velocity.y /= kStopEntry;      // which nearly stops him
    lastUserJumpHeight = kNowhere;                // it was no jump of his own that brought him here
    userControl->enteringLevelBlockStomp = false; // from now on he may stomp
}

// Puts the hero on the ground below him, as if he had always stood there.
void HeroMovement::AlignWithGround() {
    // The ray starts a little higher, because a hero who stands on a floor is exactly on its line.
    const RayHit ground = Physics::Ray(Position() + Vec3(0, kShin), {0, -1}, kDeepestRoom, oneWayMask | kWalls);
    if (!ground) return LogWarning("Player raycast missed ground");
    SetPosition(ground.point);
    remotePosition = ground.point;
    EndFlight();
    isOnGround = true;
    didActuallyJump = false;
    timeWasNotOnGround = 0;
    for (const char* trigger : {"Land", "LandMove", "Fall"}) anim->ResetTrigger(trigger);
}

// Does what `alignWithGround` asks for. Called before each picture.
void HeroMovement::CheckAlignWithGround() {
    if (!alignWithGround) return;
    alignWithGround = false;
    AlignWithGround();
    CountAsPutHere();
}

// Returns true when a hero whose head is down can raise it. This matters in the air, too: a hero who stretched into a
// rock would fly through it.
bool HeroMovement::HasRoomToStretch() const {
    const auto isRockAbove = [this](float side) {
        return bool(Physics::Ray(Position() + Vec3(side, kHeight - kCrouch), {0, 1}, kCrouch, kWalls));
    };
    return !isRockAbove(-kHalfWidth) && !isRockAbove(0) && !isRockAbove(kHalfWidth);
}

// A dash lifts the feet, a crouch lowers the head. Under low rock the head stays down, whatever he does.
void HeroMovement::UpdateCollider() {
    const bool wasHeadDown = thisCollider->offset.y < initColliderOffset.y; // in the last frame
    const bool mustStayDown = wasHeadDown && !HasRoomToStretch();
    const bool isCrouched = isCrouching || anim->GetBool("Crouch"); // which stays on until he can get up
    if (isDashing && !mustStayDown)
        ShortenColliders(/*fromBelow=*/kDashLiftsFeet, /*fromAbove=*/0);
    else if (isCrouched || mustStayDown)
        ShortenColliders(/*fromBelow=*/0, /*fromAbove=*/kCrouch);
    else
        ShortenColliders(0, 0);
}

// Gives the hero's colliders their usual measures, but for so many units at the feet and at the head.
void HeroMovement::ShortenColliders(float fromBelow, float fromAbove) {
    const Vec2 lostSize{0, fromBelow + fromAbove}, shiftOfMiddle{0, (fromBelow - fromAbove) / 2};
    thisCollider->size = initColliderSize - lostSize;
    thisCollider->offset = initColliderOffset + shiftOfMiddle;
    playerTrigger->size = initTriggerSize - lostSize;
    playerTrigger->offset = initTriggerOffset + shiftOfMiddle;
}

// Lifts a hero over a low step that blocks him. Called again and again: one call throws him up, and the next ends that.
void HeroMovement::MoveUpWhileBlockedByLowGround() {
    const bool isRising = thisRigidbody->velocity.y > kStill;
    if (isRising || !IsBeforeLowStep()) {
        StopMovingUpWhileBlockedByLowGround(); // which changes nothing for who wasn't thrown up by this
    } else {
        thisRigidbody->velocity.y = kStepLift;
        movingUpBlockedOnSmallPlatform = true;
    }
}

// Returns whether something blocks the hero's feet that is too low to be a wall.
bool HeroMovement::IsBeforeLowStep() const {
    const float lookAhead = singleStepJumpHeight; // as far as a step is high
    const Vec2 ahead{Sign(movementInput + (isDashing ? float(dashDirection) : 0)), 0};
    const Vec2 feet = Position(), aboveStep = feet + Vec2(0, singleStepJumpHeight);
    const bool isBlocked = bool(Physics::Ray(feet, ahead, lookAhead, kWalls));
    const bool isWall = bool(Physics::Ray(aboveStep, ahead, lookAhead, kWalls));
    return isBlocked && !isWall;
}

// Ends the hop over a low step, at whose top the hero still rises a little. For a moment neither a fall nor a landing
// is shown, because he only runs on.
void HeroMovement::StopMovingUpWhileBlockedByLowGround() {
    if (!movingUpBlockedOnSmallPlatform) return;
    movingUpBlockedOnSmallPlatform = false;
    thisRigidbody->velocity.y = kStepEnd;
    timeWasNotOnGround = -kStepWithoutLanding; // below 0 he doesn't count as having flown
    ignoreFallTime = kStepWithoutFall;
}
