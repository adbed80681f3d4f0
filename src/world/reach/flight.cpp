#include "world/reach/flight.h"

#include "world/reach/hero_measures.h"

namespace {
using hero_measures::kGravity;
constexpr float kSlidesUp = 0.4f;     // units from one column to the next: less is a slope, more a wall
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
}

Flight::Flight(const Clearance& clearance, Vec2 from, const Leap& leap, float jumpSpeed, bool isHelped)
    : feet(from), column(clearance.ColumnAt(from.x)), clearance_(clearance), leap_(leap), isHelped_(isHelped),
      gap_(clearance.GapAt(column, from.y)) {
    if (leap.start == Leap::Start::Jump) rising = jumpSpeed;
    if (leap.start == Leap::Start::Drop) {
        rising = -hero_measures::kDropSpeed;
        feet.y -= kThroughFloor;
    }
}

// Flies on for a moment, as the leap's plan says.
void Flight::Step() {
    const float middle = time + kStep / 2; // of this step
    if (middle > leap_.releaseAt && !isReleased_) {
        isReleased_ = true;
        if (rising > 0) rising /= 2;
    }
    const bool isDashing = middle > leap_.dashAt && middle < leap_.dashAt + hero_measures::kDashTime;
    const float speed = isDashing ? hero_measures::kDashSpeed : hero_measures::kRunSpeed;
    const float farthest = speed * kStep;
    if (middle > leap_.steerFrom) MoveSideways(std::clamp(leap_.targetX - feet.x, -farthest, farthest));
    if (isDashing)
        rising = 0;
    else
        MoveUpOrDown();
    if (clearance_.Hurts(column, feet.y)) wasHurt = true;
    time += kStep;
}

// Goes from column to column until the way ends or a wall is met.
void Flight::MoveSideways(float by) {
    const int goal = clearance_.ColumnAt(feet.x + by);
    const int side = by > 0 ? 1 : -1;
    while (column != goal) {
        const Clearance::Span* next = clearance_.GapAt(column + side, feet.y);
        if (!next && rising <= 0) next = clearance_.GapAt(column + side, feet.y + kSlidesUp);
        if (!next) break;
        column += side;
        gap_ = next;
        feet.y = std::max(feet.y, next->low);
    }
    const bool hasMetWall = column != goal;
    if (hasMetWall) {
        feet.x = clearance_.Middle(column);
        ClimbWall(side);
    } else {
        feet.x += by;
    }
}

// A hero who jumps against a wall just below its top is lifted onto it.
void Flight::ClimbWall(int side) {
    const float leastSpeed = isHelped_ ? 0 : kClimbsFrom;
    const float reach = isHelped_ ? kHelpedClimb : kClimbsUp;
    if (rising <= leastSpeed) return;

    const Clearance::Span* top = clearance_.GapAt(column + side, feet.y + reach);
    const bool isWithinReach = top && top->low <= gap_->high;
    if (!isWithinReach) return;
    const int columnAhead = clearance_.ColumnAt(feet.x + float(side) * kTopAhead);
    const bool isTopWideEnough = clearance_.IsRock(columnAhead, top->low - kSlidesUp);
    if (!isTopWideEnough) return;
    const bool getsOverAlone = top->low < feet.y + Rise(rising) && !(isHelped_ && isReleased_);
    if (getsOverAlone) return;

    rising = std::sqrt(2 * kGravity * (top->low + kOverTop - feet.y));
    hasClimbed = true;
}

// Gravity pulls; ceilings and floors stop it.
void Flight::MoveUpOrDown() {
    const float support = Support();
    feet.y += (rising - kGravity * kStep / 2) * kStep;
    rising -= kGravity * kStep;
    isSupported = feet.y <= support;
    if (!isSupported) hasFlown = true;

    const bool hasHitCeiling = feet.y > gap_->high;
    const float speedOffCeiling = isHelped_ ? -kHelpedBump : 0;
    if (hasHitCeiling) rising = std::min(speedOffCeiling, rising);
    feet.y = std::clamp(feet.y, support, std::max(support, gap_->high));

    const bool isSlow = rising > 0 && rising < kSetDownBelow;
    const bool isSetDown = isSlow && Support() > support; // it has just come up through a floor
    if (isSupported || isSetDown) rising = 0;
}

// Returns how deep it can fall here. Edges a little to the side catch a helped flight, too.
float Flight::Support() const {
    float support = clearance_.SupportBelow(column, *gap_, feet.y);
    if (!isHelped_ || rising > 0) return support;
    const float way = leap_.targetX - feet.x;
    const int side = way < 0 ? -1 : 1;
    const int ahead = std::clamp(int(std::abs(way) / Clearance::kColumn), kHelpedBeside, kHelpedAhead);
    for (int other : {column - side * kHelpedBeside, column + side * ahead})
        if (const Clearance::Span* gap = clearance_.GapAt(other, feet.y))
            support = std::max(support, clearance_.SupportBelow(other, *gap, feet.y));
    return support;
}

// Helps a jump into an opening in the ceiling that it comes near.
void Flight::PullInto(const RoomShape::Opening& ceilingOpening) {
    const Vec2 way = ceilingOpening.position - feet;
    const bool isNear = std::abs(way.x) < kPullWidth && way.y < hero_measures::kSuckedFrom;
    const bool isWayFree = gap_->high > ceilingOpening.position.y;
    const bool isJumping = rising > hero_measures::kSuckedAbove && !isReleased_;
    if (isNear && isWayFree && isJumping) rising = std::max(rising, hero_measures::kSuckedSpeed);
}

// Returns where the hero would come down if it were steered no further.
float Flight::RestingHeight() const {
    const bool willBeReleased = leap_.releaseAt != Leap::kNever && !isReleased_;
    const float speed = willBeReleased ? rising / 2 : rising;
    const float highest = std::min(gap_->high, feet.y + Rise(speed));
    return clearance_.SupportBelow(column, *gap_, highest);
}
