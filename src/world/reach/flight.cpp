#include "world/reach/flight.h"

#include "world/reach/hero_measures.h"

#include <utility>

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

void Flight::Step() {
    const float middle = time + kStep / 2, way = leap_.targetX - feet.x;
    if (middle > leap_.releaseAt && !std::exchange(isReleased_, true) && rising > 0) rising /= 2;
    const bool isDashing = middle > leap_.dashAt && middle < leap_.dashAt + hero_measures::kDashTime;
    const float reach = (isDashing ? hero_measures::kDashSpeed : hero_measures::kRunSpeed) * kStep;
    if (middle > leap_.steerFrom) MoveSideways(std::clamp(way, -reach, reach));
    if (isDashing)
        rising = 0;
    else
        MoveUpOrDown();
    wasHurt |= clearance_.Hurts(column, feet.y);
    time += kStep;
}

void Flight::MoveSideways(float by) {
    const int last = clearance_.ColumnAt(feet.x + by), side = by > 0 ? 1 : -1;
    for (; column != last; column += side) {
        const Clearance::Span* next = clearance_.GapAt(column + side, feet.y);
        if (!next && rising <= 0) next = clearance_.GapAt(column + side, feet.y + kSlidesUp);
        if (!next) break;
        gap_ = next;
        feet.y = std::max(feet.y, next->low);
    }
    feet.x = column == last ? feet.x + by : clearance_.Middle(column);
    if (column == last || rising <= (isHelped_ ? 0 : kClimbsFrom)) return;

    const Clearance::Span* top = clearance_.GapAt(column + side, feet.y + (isHelped_ ? kHelpedClimb : kClimbsUp));
    if (!top || top->low > gap_->high) return;
    if (!clearance_.IsRock(clearance_.ColumnAt(feet.x + float(side) * kTopAhead), top->low - kSlidesUp)) return;
    const bool getsOverAlone = top->low < feet.y + Rise(rising) && !(isHelped_ && isReleased_);
    if (getsOverAlone) return;
    rising = std::sqrt(2 * kGravity * (top->low + kOverTop - feet.y));
    hasClimbed = true;
}

void Flight::MoveUpOrDown() {
    const float support = Support();
    feet.y += (rising - kGravity * kStep / 2) * kStep;
    rising -= kGravity * kStep;
    isSupported = feet.y <= support;
    hasFlown |= !isSupported;
    if (feet.y > gap_->high) rising = std::min(isHelped_ ? -kHelpedBump : 0, rising);
    feet.y = std::clamp(feet.y, support, std::max(support, gap_->high));
    const bool isSetDown = rising > 0 && rising < kSetDownBelow && Support() > support;
    if (isSupported || isSetDown) rising = 0;
}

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

void Flight::PullInto(const RoomShape::Opening& ceilingOpening) {
    const Vec2 way = ceilingOpening.position - feet;
    if (std::abs(way.x) < kPullWidth && way.y < hero_measures::kSuckedFrom && rising > hero_measures::kSuckedAbove &&
        gap_->high > ceilingOpening.position.y && !isReleased_)
        rising = std::max(rising, hero_measures::kSuckedSpeed);
}

float Flight::RestingHeight() const {
    const bool willBeCut = leap_.releaseAt != Leap::kNever && !isReleased_;
    return clearance_.SupportBelow(column, *gap_, std::min(gap_->high, feet.y + Rise(willBeCut ? rising / 2 : rising)));
}
