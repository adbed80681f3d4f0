#include "world/reach/flight.h"

#include "world/reach/hero_measures.h"

namespace {
using hero_measures::kGravity;
constexpr float kSlidesUp = 0.4f;     // units from one column to the next: less is a slope, more a wall
constexpr float kInTop = 0.4f;        // units below the top of a wall, where rock is looked for
constexpr float kClimbsUp = 3.4f;     // units from the feet to the top of a wall
constexpr float kClimbsFrom = 5;      // units a second upward
constexpr float kOverTop = 0.3f;      // units that a climb goes higher than the wall
constexpr float kTopAhead = 2.75f;    // units from the middle: no help up a wall whose top ends before that
constexpr float kThroughFloor = 0.1f; // units below the floor at which a drop begins
constexpr float kPullWidth = 3;       // units to each side of an opening in the ceiling
constexpr float kSetDownBelow = 11;   // units a second: who comes up through a floor slower than this is set down on it

// Limits of a flight that the assists help.
constexpr float kHelpedClimb = 4.3f; // units
constexpr float kHelpedBump = 4;     // units a second at which it comes off a ceiling, and so lands sooner
constexpr int kHelpedBeside = 2, kHelpedAhead = 6; // columns from which an edge catches it

// Returns how much higher it gets with that speed upward.
float Rise(float speed) {
    return speed > 0 ? speed * speed / (2 * kGravity) : 0;
}

// Letting go of the button halves what is left of a jump, so that a short press makes a low one.
float SpeedAfterRelease(float upwardSpeed) {
    return upwardSpeed > 0 ? upwardSpeed / 2 : upwardSpeed;
}

// Returns the speed upward with which it gets so much higher.
float SpeedToRise(float height) {
    return std::sqrt(2 * kGravity * height);
}
}

Flight::Flight(const Clearance& clearance, Vec2 from, const Leap& leap, float jumpSpeed, bool isHelped)
    : feet(from), column(clearance.ColumnAt(from.x)), clearance_(clearance), leap_(leap), isHelped_(isHelped),
      gap_(clearance.GapAt(column, from.y)) {
    if (leap.start == Leap::Start::Jump) upwardSpeed = jumpSpeed;
    if (leap.start == Leap::Start::Drop) {
        upwardSpeed = -hero_measures::kDropSpeed;
        feet.y -= kThroughFloor;
    }
}

// Flies on for a moment. The leap's plan says when the player presses what. For what he doesn't press at all, it has a
// time that never comes.
void Flight::Step() {
    const float now = time + kStep / 2; // the middle of this step
    const bool letsGo = now > leap_.releaseAt && !isReleased_;
    if (letsGo) {
        isReleased_ = true;
        upwardSpeed = SpeedAfterRelease(upwardSpeed);
    }

    const bool isSteering = now > leap_.steerFrom;
    const bool isDashing = now > leap_.dashAt && now < leap_.dashAt + hero_measures::kDashTime;
    const float speed = isDashing ? hero_measures::kDashSpeed : hero_measures::kRunSpeed;
    const float farthest = speed * kStep;
    if (isSteering) MoveSideways(std::clamp(leap_.targetX - feet.x, -farthest, farthest));
    if (isDashing)
        upwardSpeed = 0; // a dash is level
    else
        MoveUpOrDown();

    if (clearance_.Hurts(column, feet.y)) wasHurt = true;
    time += kStep;
}

// Goes from column to column, and up slopes, until the way ends or a wall is met.
void Flight::MoveSideways(float by) {
    const int goal = clearance_.ColumnAt(feet.x + by);
    const int side = by > 0 ? 1 : -1;
    while (column != goal) {
        const Clearance::Span* next = GapBeside(side);
        if (!next) {
            MeetWall(side); // which also says where the feet stop
            return;
        }
        column += side;
        gap_ = next;
        feet.y = std::max(feet.y, next->low);
    }
    feet.x += by;
}

// Returns the free heights in the next column; null at a wall. Only a hero who comes down slides on up a slope.
const Clearance::Span* Flight::GapBeside(int side) const {
    const Clearance::Span* ahead = clearance_.GapAt(column + side, feet.y);
    const bool isRising = upwardSpeed > 0;
    if (ahead || isRising) return ahead;
    return clearance_.GapAt(column + side, feet.y + kSlidesUp);
}

// Called when a wall ends the way to that side. The feet stop in the last free column. As in the game, a hero who jumps
// against the wall just below its top gets enough speed to come up there. In a flight with extra assists he may have
// hardly any speed left.
void Flight::MeetWall(int side) {
    feet.x = clearance_.Middle(column);
    const float slowestJump = isHelped_ ? 0 : kClimbsFrom;
    const bool isJumping = upwardSpeed > slowestJump;
    if (!isJumping) return;
    const std::optional<float> top = TopOfWall(side);
    const bool isLifted = top && IsLiftedOnto(*top);
    if (!isLifted) return;
    upwardSpeed = SpeedToRise(*top + kOverTop - feet.y);
    hasClimbed = true;
}

// Asks whether a hero who jumps against a wall is lifted onto its top. Who gets there by his jump alone isn't. But in a
// flight with extra assists everybody is who has let go of the jump button.
bool Flight::IsLiftedOnto(float top) const {
    if (isHelped_ && isReleased_) return true;
    const bool getsUpAlone = top < feet.y + Rise(upwardSpeed);
    return !getsUpAlone;
}

// Returns the height of the wall's top; none if that is out of reach, or too narrow to stand on.
std::optional<float> Flight::TopOfWall(int side) const {
    const float reach = isHelped_ ? kHelpedClimb : kClimbsUp;
    const Clearance::Span* above = clearance_.GapAt(column + side, feet.y + reach);
    const bool isWithinReach = above && above->low <= gap_->high; // and below the ceiling on this side
    if (!isWithinReach) return std::nullopt;
    const int columnAhead = clearance_.ColumnAt(feet.x + float(side) * kTopAhead);
    const bool isWideEnough = clearance_.IsRock(columnAhead, above->low - kInTop);
    return isWideEnough ? std::optional(above->low) : std::nullopt;
}

// Lets gravity pull for a moment. Floors and ceilings stop the hero.
void Flight::MoveUpOrDown() {
    const float ground = GroundBelow(); // asked before the move, which could end below it
    feet.y += (upwardSpeed - kGravity * kStep / 2) * kStep;
    upwardSpeed -= kGravity * kStep;
    isSupported = feet.y <= ground;
    if (!isSupported) hasFlown = true;

    KeepBelowCeiling();
    feet.y = std::max(feet.y, ground);
    if (isSupported || IsSetDownAbove(ground)) upwardSpeed = 0;
}

// Ends the way up at the ceiling. In a flight with extra assists the hero even comes off it with some speed.
void Flight::KeepBelowCeiling() {
    const bool hasHitCeiling = feet.y > gap_->high;
    if (!hasHitCeiling) return;
    feet.y = gap_->high;
    const float speedOffCeiling = isHelped_ ? -kHelpedBump : 0;
    upwardSpeed = std::min(speedOffCeiling, upwardSpeed);
}

// On the way up the hero may have come through a floor, which is his ground from now on. Asks whether he is set down on
// it, because he has little speed left.
bool Flight::IsSetDownAbove(float groundBefore) const {
    const bool isRisingSlowly = upwardSpeed > 0 && upwardSpeed < kSetDownBelow;
    return isRisingSlowly && GroundBelow() > groundBefore;
}

// Returns the height at which the feet come to rest here. In a flight with extra assists, a hero who comes down is also
// caught by edges that he misses by a little.
float Flight::GroundBelow() const {
    const float ground = clearance_.SupportBelow(column, *gap_, feet.y);
    const bool isCaughtByEdges = isHelped_ && upwardSpeed <= 0;
    return isCaughtByEdges ? std::max(ground, HighestEdgeBeside()) : ground;
}

// Returns the height of the highest edge that may catch a hero beside his feet. Two places are looked at: one a little
// behind him, which he has only just passed, and one ahead, but no further than his target.
float Flight::HighestEdgeBeside() const {
    const float way = leap_.targetX - feet.x;
    const int side = way < 0 ? -1 : 1;
    const int columnsToTarget = int(std::abs(way) / Clearance::kColumn);
    const int behind = column - side * kHelpedBeside;
    const int ahead = column + side * std::clamp(columnsToTarget, kHelpedBeside, kHelpedAhead);

    float highest = std::numeric_limits<float>::lowest();
    for (int edge : {behind, ahead})
        if (const Clearance::Span* gap = clearance_.GapAt(edge, feet.y))
            highest = std::max(highest, clearance_.SupportBelow(edge, *gap, feet.y));
    return highest;
}

// Helps a jump into an opening in the ceiling that it comes near, as the game does. Who has let go of the jump button
// gets no help.
void Flight::PullInto(const RoomShape::Opening& ceilingOpening) {
    const Vec2 way = ceilingOpening.position - feet;
    const bool isNear = std::abs(way.x) < kPullWidth && way.y < hero_measures::kSuckedFrom;
    const bool isWayFree = gap_->high > ceilingOpening.position.y;
    const bool isJumping = upwardSpeed > hero_measures::kSuckedAbove && !isReleased_;
    if (isNear && isWayFree && isJumping) upwardSpeed = std::max(upwardSpeed, hero_measures::kSuckedSpeed);
}

// Returns the height at which the hero would come down if he went straight up and down from here.
float Flight::RestingHeight() const {
    const bool willBeReleased = leap_.releaseAt != Leap::kNever && !isReleased_;
    const float speed = willBeReleased ? SpeedAfterRelease(upwardSpeed) : upwardSpeed;
    const float highest = std::min(gap_->high, feet.y + Rise(speed));
    return clearance_.SupportBelow(column, *gap_, highest);
}
