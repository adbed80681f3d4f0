#include "world/reach/flight.h"

#include "world/reach/hero_measures.h"

namespace {
using hero_measures::kGravity;
constexpr float kSlidesUp = 0.4f;     // units from one column to the next: less is a slope, more a wall
constexpr float kInTop = 0.4f;        // units below the top of a wall, where rock is looked for
constexpr float kHighestClimb = 3.4f; // units from the feet to the top of a wall
constexpr float kSlowestClimb = 5;    // units a second upward
constexpr float kClearsTopBy = 0.3f;  // units that a climb goes higher than the wall
constexpr float kTopAhead = 2.75f;    // units from the middle: no help up a wall whose top ends before that
constexpr float kThroughFloor = 0.1f; // units below the floor at which a drop begins
constexpr float kPullWidth = 3;       // units to each side of an opening in the ceiling
constexpr float kFastestSetDown = 11; // units a second: who comes up through a floor slower than this is set down on it

// Limits of a flight that the assists help.
constexpr float kHelpedClimb = 4.3f; // units
constexpr float kHelpedBump = 4;     // units a second at which it comes off a ceiling, and so lands sooner
constexpr int kColumnsBehind = 2, kFewestAhead = 2, kMostAhead = 6; // from which an edge catches it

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

// Flies on for a moment. What the player never does in this leap has a time that never comes.
void Flight::Step() {
    const float now = time + kStep / 2;                        // the middle of this step
    const bool letsGo = now > leap_.releaseAt && !isReleased_; // of the jump button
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

// Goes from column to column until the way ends, or a wall stops the feet in the last free column.
void Flight::MoveSideways(float by) {
    const int goal = clearance_.ColumnAt(feet.x + by);
    const int side = by > 0 ? 1 : -1;
    while (column != goal) {
        const Clearance::Span* gapAhead = GapBeside(side);
        const bool isWall = !gapAhead;
        if (isWall) {
            feet.x = clearance_.Middle(column);
            ClimbWall(side);
            return;
        }
        EnterColumn(column + side, *gapAhead);
    }
    feet.x += by;
}

// Takes the hero into that gap of the next column, and up if the ground is higher there.
void Flight::EnterColumn(int nextColumn, const Clearance::Span& gap) {
    column = nextColumn;
    gap_ = &gap;
    feet.y = std::max(feet.y, gap.low);
}

// Returns the free heights in the next column; null at a wall. Only a hero who comes down slides on up a slope.
const Clearance::Span* Flight::GapBeside(int side) const {
    const Clearance::Span* ahead = clearance_.GapAt(column + side, feet.y);
    const bool isRising = upwardSpeed > 0;
    if (ahead || isRising) return ahead;
    return clearance_.GapAt(column + side, feet.y + kSlidesUp);
}

// Called when a wall has stopped the hero on that side. As in the game, who jumps against the wall just below its top
// is thrown up onto it. In a flight with extra assists he may have hardly any speed left for that.
void Flight::ClimbWall(int side) {
    const float slowestClimb = isHelped_ ? 0 : kSlowestClimb;
    if (upwardSpeed <= slowestClimb) return;
    const std::optional<float> top = TopOfWall(side);
    if (!top || GetsUpAlone(*top)) return;
    upwardSpeed = SpeedToRise(*top + kClearsTopBy - feet.y);
    hasClimbed = true;
}

// Asks whether the hero gets onto the top of a wall by his jump, so that he isn't lifted there. In a flight with extra
// assists that isn't believed of anybody who has let go of the jump button.
bool Flight::GetsUpAlone(float top) const {
    const bool isLiftedAnyway = isHelped_ && isReleased_;
    return !isLiftedAnyway && top < feet.y + Rise(upwardSpeed);
}

// Returns the height of the wall's top; none if that is out of reach, or too narrow to stand on.
std::optional<float> Flight::TopOfWall(int side) const {
    const float reach = isHelped_ ? kHelpedClimb : kHighestClimb;
    const Clearance::Span* above = clearance_.GapAt(column + side, feet.y + reach);
    const bool isWithinReach = above && above->low <= gap_->high; // and below the ceiling on this side
    if (!isWithinReach) return std::nullopt;
    const int columnAhead = clearance_.ColumnAt(feet.x + float(side) * kTopAhead);
    const bool isWideEnough = clearance_.IsRock(columnAhead, above->low - kInTop);
    return isWideEnough ? std::optional(above->low) : std::nullopt;
}

// Lets gravity pull for a moment. Ground and ceilings stop the hero.
void Flight::MoveUpOrDown() {
    const float groundBefore = GroundBelow(); // asked now, because the move could end below it
    feet.y += (upwardSpeed - kGravity * kStep / 2) * kStep;
    upwardSpeed -= kGravity * kStep;
    isSupported = feet.y <= groundBefore;
    if (!isSupported) hasFlown = true;

    KeepBelowCeiling();
    feet.y = std::max(feet.y, groundBefore);
    if (isSupported || IsSetDownOnFloor(groundBefore)) upwardSpeed = 0;
}

// Asks whether the hero's jump ends on a floor through which he has come up in this step: there is ground below him
// that is higher than before. As in the game, a fast jump goes on instead.
bool Flight::IsSetDownOnFloor(float groundBefore) const {
    const bool isRisingSlowly = upwardSpeed > 0 && upwardSpeed < kFastestSetDown;
    return isRisingSlowly && GroundBelow() > groundBefore;
}

// Ends the way up at the ceiling. In a flight with extra assists the hero even comes off it with some speed.
void Flight::KeepBelowCeiling() {
    const bool hasHitCeiling = feet.y > gap_->high;
    if (!hasHitCeiling) return;
    feet.y = gap_->high;
    const float speedOffCeiling = isHelped_ ? -kHelpedBump : 0;
    upwardSpeed = std::min(speedOffCeiling, upwardSpeed);
}

// Returns the height at which the feet come to rest here. A helped flight also ends on edges that it misses a little.
float Flight::GroundBelow() const {
    const float ground = clearance_.SupportBelow(column, *gap_, feet.y);
    const bool isCaughtByEdges = isHelped_ && upwardSpeed <= 0;
    return isCaughtByEdges ? std::max(ground, HighestEdgeBeside()) : ground;
}

// Returns the height of the highest ground that may catch a hero beside his feet. Two places are looked at: one a
// little behind him, which he has only just passed, and one ahead, which is nearer when his target is near.
float Flight::HighestEdgeBeside() const {
    const float toTarget = leap_.targetX - feet.x;
    const int side = toTarget < 0 ? -1 : 1;
    const int columnsToTarget = int(std::abs(toTarget) / Clearance::kColumn);
    const int columnsAhead = std::clamp(columnsToTarget, kFewestAhead, kMostAhead);
    const float groundBehind = GroundBeside(column - side * kColumnsBehind);
    const float groundAhead = GroundBeside(column + side * columnsAhead);
    return std::max(groundBehind, groundAhead);
}

// Returns the height at which the feet would come to rest in another column. At a wall there is no such height.
float Flight::GroundBeside(int otherColumn) const {
    const Clearance::Span* gap = clearance_.GapAt(otherColumn, feet.y);
    return gap ? clearance_.SupportBelow(otherColumn, *gap, feet.y) : std::numeric_limits<float>::lowest();
}

// As in the game, a jump that comes near an opening in the ceiling gets through, unless the button was let go.
void Flight::SpeedUpInto(const RoomShape::Opening& ceilingOpening) {
    const Vec2 toOpening = ceilingOpening.position - feet;
    const bool isNear = std::abs(toOpening.x) < kPullWidth && toOpening.y < hero_measures::kPulledFrom;
    const bool isWayFree = gap_->high > ceilingOpening.position.y;
    const bool isJumping = upwardSpeed > hero_measures::kSlowestPulled && !isReleased_;
    if (isNear && isWayFree && isJumping) upwardSpeed = std::max(upwardSpeed, hero_measures::kPulledSpeed);
}

// Returns the height at which the hero would come down if he went straight up and down from here.
float Flight::RestingHeight() const {
    const bool willBeReleased = leap_.releaseAt != Leap::kNever && !isReleased_;
    const float speed = willBeReleased ? SpeedAfterRelease(upwardSpeed) : upwardSpeed;
    const float highest = std::min(gap_->high, feet.y + Rise(speed));
    return clearance_.SupportBelow(column, *gap_, highest);
}
