// The moves of the reach graph that go through the air. From each spot a few kinds of leap are flown to both sides.
// Wherever one passes over another ledge, that very leap is tried: as planned, and as a hand would miss it.
#include "world/reach/hero_measures.h"
#include "world/reach/reach_graph.h"

namespace {
using Start = Leap::Start;

// Leaps to try. The simplest come first, because the first that works is kept.
constexpr Leap kLeaps[] = {
    {Start::RunOff},
    {Start::Drop},
    {Start::Drop, 0.2f},
    {.releaseAt = 0.1f},
    {},
    {.steerFrom = 0.133f},
    {.steerFrom = 0.267f},
    {.steerFrom = 0.4f},
    {.releaseAt = 0.033f},
    {.dashAt = 0.433f},
    {.dashAt = 0.267f, .releaseAt = 0.1f},
};

struct Slip {
    float aside; // units, at the take-off and at the target
    float power; // of the jump
    bool isHelped;
};
constexpr Slip kSlips[] = {{0, 1.05f, true}, {-0.25f, 0.985f, false}, {0.25f, 0.985f, false}};

constexpr float kLongestFlight = 3;  // seconds
constexpr float kLandingsApart = 4;  // units: a second landing on a ledge is worth having from there on
constexpr float kAimsWithin = 16;    // units to the side, for spots in the air
constexpr float kOnPlatform = 0.6f;  // units from its middle
constexpr float kOnSpring = 0.8f;    // units from its middle
constexpr float kThroughOpening = 4; // units from its middle
constexpr float kFarAway = 1000;     // units

// Returns the place so far to the side of these feet: on the ground where that rises, else at the same height, even in
// the air. At a wall the feet stay where they are.
Vec2 StepAside(const Clearance& clearance, Vec2 feet, float aside) {
    const Vec2 beside = feet + Vec2(aside, 0);
    const float aboveSlope = beside.y + 2 * std::abs(aside); // the ground may be as high as that
    const Clearance::Span* gap = clearance.GapAt(clearance.ColumnAt(beside.x), aboveSlope);
    const bool isWall = !gap;
    return isWall ? feet : Vec2(beside.x, std::max(beside.y, gap->low));
}

// Begins the leap toward a place so far away on that side that it is never reached.
Flight BeginScouting(const Clearance& clearance, Vec2 start, Leap leap, float jumpSpeed, float side) {
    leap.targetX = start.x + side * kFarAway;
    return {clearance, start, leap, jumpSpeed};
}

// Returns the second of the leap in which its dash is over; 0 if it has none.
float EndOfDash(const Leap& leap) {
    return leap.dashAt == Leap::kNever ? 0 : leap.dashAt + hero_measures::kDashTime;
}

// Begins the leap as a hand would that slips: a little to the side, and with more or less power.
Flight BeginWithSlip(const Clearance& clearance, Vec2 start, Leap leap, float jumpSpeed, const Slip& slip) {
    leap.targetX += slip.aside;
    return {clearance, StepAside(clearance, start, slip.aside), leap, jumpSpeed * slip.power, slip.isHelped};
}
}

// Finds where a hero gets from this spot through the air, once all walks and rides are known.
void ReachGraph::FindLeaps(int from) {
    const bool isOutsideRoom = (*this)[from].opening != kNone; // at an opening heroes have left
    if (isOutsideRoom) return;
    for (const Leap& leap : kLeaps)
        for (float side : {-1.f, 1.f}) {
            if (!IsWorthTrying(leap, from, side)) continue;
            AimAtGroundBelow(from, leap, side);
            AimAtSpotsInAir(from, leap, side);
        }
}

// Asks whether a hero on this spot can begin such a leap, and whether it could lead to anything new.
bool ReachGraph::IsWorthTrying(const Leap& leap, int from, float side) const {
    const Spot& spot = (*this)[from];
    if (leap.start == Start::Drop) return HasRoomBelow(spot);
    if (leap.start == Start::RunOff) {
        const bool isOnLift = spot.lift != kNone;
        const bool isAtEdge = !CanWalk(spot, side);
        return isAtEdge && !isOnLift;
    }
    // A spring throws the hero as high when he lets go of the button early. So on it only jumps without that are new.
    const bool letsGoEarly = leap.releaseAt != Leap::kNever;
    return !letsGoEarly || !SpringAt(spot.feet);
}

// Asks whether a hero can drop through the floor there. Rock has no room below.
bool ReachGraph::HasRoomBelow(const Spot& spot) const {
    const Clearance::Span* gap = clearance_.GapAt(clearance_.ColumnAt(spot.feet.x), spot.feet.y);
    return gap && spot.feet.y - gap->low > hero_measures::kDropRoom;
}

// Asks whether a hero can walk on to that side. All walks have been found before the first leap is tried.
bool ReachGraph::CanWalk(const Spot& spot, float side) const {
    return std::ranges::any_of(spot.moves, [&](const Move& move) {
        const float way = (*this)[move.to].feet.x - spot.feet.x;
        return move.kind == Move::Kind::Walk && way * side > 0;
    });
}

// Tries to reach each spot on the ground over which a scout passes who flies as far as such a leap goes.
void ReachGraph::AimAtGroundBelow(int from, const Leap& leap, float side) {
    const Vec2 start = (*this)[from].feet;
    Flight scout = BeginScouting(clearance_, start, leap, JumpSpeedAt(start), side);
    int lastTried = kNone;
    for (; !scout.HasLanded() && scout.time < kLongestFlight; scout.Step()) {
        if (scout.time < EndOfDash(leap)) continue; // until then nobody knows where the leap comes down
        const int below = SpotAt({scout.feet.x, scout.RestingHeight()});
        const bool isNew = below != kNone && below != lastTried;
        if (!isNew) continue;
        TryLeap(from, leap, below);
        lastTried = below;
    }
}

// Tries to reach the lifts and openings on that side. They are no ledges, so a scout doesn't find them.
void ReachGraph::AimAtSpotsInAir(int from, const Leap& leap, float side) {
    for (int to : spotsInAir_) {
        const float ahead = ((*this)[to].feet.x - (*this)[from].feet.x) * side;
        const bool isInRange = ahead >= 0 && ahead < kAimsWithin;
        if (isInRange && to != from) TryLeap(from, leap, to);
    }
}

// Asks whether the hero gets from one spot to the other without this leap, as well or better.
bool ReachGraph::IsNeedless(int from, int to) const {
    const Spot &start = (*this)[from], &goal = (*this)[to];
    const bool canWalk = start.ledge == goal.ledge; // within a ledge he can walk both ways
    const bool canRide = start.lift != kNone && start.lift == goal.lift;
    if (canWalk || canRide) return true;
    return std::ranges::any_of(start.moves, [&](const Move& known) { return IsAsGoodAsLeap(known, to); });
}

// Asks whether a move that has been found makes a leap from the same spot to `to` needless. It must lead there, or
// close to there on the same ledge. If it hurts or needs help up a wall, a leap that may do without is still tried.
bool ReachGraph::IsAsGoodAsLeap(const Move& known, int to) const {
    const Spot &start = (*this)[known.from], &end = (*this)[known.to], &goal = (*this)[to];
    const bool endsNearby = end.ledge == goal.ledge && std::abs(end.feet.x - goal.feet.x) < kLandingsApart;
    if (!endsNearby) return false;
    const bool mustHurt = start.hurts || goal.hurts; // there are spikes at one end, and so on any way
    if (known.hurts && !mustHurt) return false;
    const bool endsAtGoal = known.to == to;
    return endsAtGoal || !known.climbs;
}

// Adds the leap to the moves from that spot, if it leads to the ledge of the other one, also when it is flown badly.
// The move ends where the hero comes down if all goes as planned, which may be elsewhere on that ledge.
void ReachGraph::TryLeap(int from, Leap leap, int to) {
    if (IsNeedless(from, to)) return; // asked before it is flown, which takes time
    const Vec2 start = (*this)[from].feet;
    leap.targetX = (*this)[to].feet.x;
    const Landing planned = Fly({clearance_, start, leap, JumpSpeedAt(start)}, to);
    const bool isWorthHaving = IsOnLedgeOf(planned, to) && !IsNeedless(from, planned.spot);
    if (!isWorthHaving) return;
    if (const std::optional<Landing> landing = LandWithSlips(from, leap, to, planned)) AddLeap(from, leap, *landing);
}

void ReachGraph::AddLeap(int from, const Leap& leap, const Landing& landing) {
    spots_[from].moves.push_back({.kind = Move::Kind::Leap,
                                  .from = from,
                                  .to = landing.spot,
                                  .seconds = landing.seconds,
                                  .leap = leap,
                                  .hurts = landing.hurts,
                                  .climbs = landing.climbs,
                                  .doorways = landing.doorways});
}

bool ReachGraph::IsOnLedgeOf(const Landing& landing, int spot) const {
    return landing.spot != kNone && (*this)[landing.spot].ledge == (*this)[spot].ledge;
}

// Flies the leap again, as hands would that slip. Returns the landing as `planned`, with whatever may go wrong on the
// way there; none if one of these flights misses the ledge.
std::optional<ReachGraph::Landing> ReachGraph::LandWithSlips(int from, const Leap& leap, int to,
                                                             Landing planned) const {
    const Vec2 start = (*this)[from].feet;
    const float jumpSpeed = JumpSpeedAt(start);
    for (const Slip& slip : kSlips) {
        const Landing landing = Fly(BeginWithSlip(clearance_, start, leap, jumpSpeed, slip), to);
        if (!IsOnLedgeOf(landing, to)) return std::nullopt;
        if (landing.hurts) planned.hurts = true;
        if (landing.climbs && !slip.isHelped) planned.climbs = true; // a helped flight also climbs where it needn't
    }
    return planned;
}

// Flies until the hero has come to a spot, and returns which and how. It has none if he gets to none, or only touches
// an edge: a real hero may stay there, so nobody knows how such a leap ends. `goal` is the spot that he aims at.
ReachGraph::Landing ReachGraph::Fly(Flight flight, int goal) const {
    const Landing nowhere;
    uint32_t doorways = 0; // all that he has passed
    while (flight.time < kLongestFlight) {
        const Vec2 feetBefore = flight.feet;
        const bool wasSliding = flight.HasLanded(); // he came down between two spots, and slides on toward his goal
        FlyOn(flight);
        const bool hasSlippedOffEdge = wasSliding && !flight.isSupported;
        if (hasSlippedOffEdge) return nowhere;

        doorways |= DoorwaysAt(flight.feet);
        const int spot = FindLanding(flight, /*heightBefore=*/feetBefore.y, goal);
        if (spot != kNone) return {spot, flight.time, flight.wasHurt, flight.hasClimbed, doorways};
        const bool isStuckOnEdge = flight.isSupported && flight.feet == feetBefore;
        if (isStuckOnEdge) return nowhere;
    }
    return nowhere;
}

// Flies on for a moment. Openings in the ceiling first speed up who jumps into them.
void ReachGraph::FlyOn(Flight& flight) const {
    for (const RoomShape::Opening& opening : shape_.openings)
        if (opening.side == RoomShape::Side::Up) flight.SpeedUpInto(opening);
    flight.Step();
}

// Returns whether the hero's last step, which he began at `heightBefore`, has brought him to that spot in the air. It
// is an opening in the floor or ceiling, through which he leaves the room, or the platform of a lift.
bool ReachGraph::HasReachedInAir(int spot, const Flight& flight, float heightBefore, int goal) const {
    const Vec2 place = (*this)[spot].feet;
    const bool hasRisenPast = heightBefore <= place.y && flight.feet.y > place.y;
    const bool hasFallenPast = heightBefore > place.y && flight.feet.y <= place.y;
    if (!hasRisenPast && !hasFallenPast) return false;
    const float aside = std::abs(flight.feet.x - place.x);
    const bool isOpening = (*this)[spot].lift == kNone;
    if (isOpening) return aside < kThroughOpening;
    const bool isPlatformThere = spot == goal; // for other leaps it may be elsewhere
    return isPlatformThere && hasFallenPast && aside < kOnPlatform;
}

// Returns the spot that the hero has reached in the last step, which he began at `heightBefore`, if any.
int ReachGraph::FindLanding(const Flight& flight, float heightBefore, int goal) const {
    for (int spot : spotsInAir_)
        if (HasReachedInAir(spot, flight, heightBefore, goal)) return spot;
    return flight.HasLanded() ? SpotAt(flight.feet) : kNone;
}

// Returns the spring on which a hero with his feet there stands; null if there is none.
const RoomShape::Spring* ReachGraph::SpringAt(Vec2 feet) const {
    for (const RoomShape::Spring& spring : shape_.springs) {
        const Vec2 way = feet - spring.position;
        const bool isOnSpring = std::abs(way.x) < kOnSpring && std::abs(way.y) < RoomDrawing::kRow;
        if (isOnSpring) return &spring;
    }
    return nullptr;
}

// Springs throw a hero higher than he jumps.
float ReachGraph::JumpSpeedAt(Vec2 feet) const {
    const RoomShape::Spring* spring = SpringAt(feet);
    return spring ? spring->speed : hero_measures::kJumpSpeed;
}
