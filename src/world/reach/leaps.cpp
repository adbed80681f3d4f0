// The moves of the reach graph that go through the air. From each spot a few kinds of leap are flown to both sides.
// Wherever one passes over another ledge, that very leap is tried: as planned, and as a hand would miss it.
#include "world/reach/hero_measures.h"
#include "world/reach/reach_graph.h"

#include <utility>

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
}

void ReachGraph::FindLeaps(int from) {
    const Spot& spot = (*this)[from];
    if (spot.opening != kNone) return;
    const Clearance::Span* gap = clearance_.GapAt(clearance_.ColumnAt(spot.feet.x), spot.feet.y);
    const bool canDrop = gap && spot.feet.y - gap->low > hero_measures::kDropRoom;
    const auto endsToward = [&](float side) {
        return spot.lift == kNone && std::ranges::none_of(spot.moves, [&](const Move& move) {
                   return move.kind == Move::Kind::Walk && ((*this)[move.to].feet.x - spot.feet.x) * side > 0;
               });
    };
    for (const Leap& leap : kLeaps) {
        if (leap.start == Start::Drop && !canDrop) continue;
        if (leap.releaseAt != Leap::kNever && JumpSpeedAt(spot.feet) != hero_measures::kJumpSpeed) continue;
        for (float side : {-1.f, 1.f}) {
            if (leap.start == Start::RunOff && !endsToward(side)) continue;
            Scout(from, leap, side);
            for (int to : spotsInAir_) {
                const float ahead = ((*this)[to].feet.x - spot.feet.x) * side;
                if (ahead >= 0 && ahead < kAimsWithin && to != from) TryLeap(from, leap, to);
            }
        }
    }
}

void ReachGraph::Scout(int from, Leap leap, float side) {
    const Vec2 start = (*this)[from].feet;
    leap.targetX = start.x + side * kFarAway;
    Flight flight(clearance_, start, leap, JumpSpeedAt(start));
    int tried = kNone;
    while (!(flight.hasFlown && flight.isSupported) && flight.time < kLongestFlight) {
        const bool isTooSoon = leap.dashAt != Leap::kNever && flight.time < leap.dashAt + hero_measures::kDashTime;
        const int below = isTooSoon ? kNone : SpotAt({flight.feet.x, flight.RestingHeight()});
        if (below != kNone && std::exchange(tried, below) != below) TryLeap(from, leap, below);
        flight.Step();
    }
}

bool ReachGraph::IsKnown(int from, int to) const {
    const Spot &start = (*this)[from], &goal = (*this)[to];
    if (start.ledge == goal.ledge || (start.lift != kNone && start.lift == goal.lift)) return true;
    return std::ranges::any_of(start.moves, [&](const Move& move) {
        const Spot& known = (*this)[move.to];
        return known.ledge == goal.ledge && std::abs(known.feet.x - goal.feet.x) < kLandingsApart &&
               (goal.hurts || start.hurts || !move.hurts) && (move.to == to || !move.climbs);
    });
}

void ReachGraph::TryLeap(int from, Leap leap, int to) {
    if (IsKnown(from, to)) return;
    const Vec2 start = (*this)[from].feet;
    const float jumpSpeed = JumpSpeedAt(start);
    const auto arrives = [&](const Landing& landing) {
        return landing.spot != kNone && (*this)[landing.spot].ledge == (*this)[to].ledge;
    };
    leap.targetX = (*this)[to].feet.x;
    const Landing planned = Fly({clearance_, start, leap, jumpSpeed}, to);
    if (!arrives(planned) || IsKnown(from, planned.spot)) return;

    Move move{Move::Kind::Leap, from,           planned.spot,    planned.seconds, leap,
              planned.hurts,    planned.climbs, planned.doorways};
    for (const Slip& slip : kSlips) {
        Leap missed = leap;
        missed.targetX += slip.aside;
        Vec2 beside = start + Vec2(slip.aside, 0);
        // On a slope the ground is higher to one side; at a wall the hero can't be further.
        const Clearance::Span* gap =
            clearance_.GapAt(clearance_.ColumnAt(beside.x), beside.y + 2 * std::abs(slip.aside));
        beside = gap ? Vec2(beside.x, std::max(beside.y, gap->low)) : start;
        const Landing landing = Fly({clearance_, beside, missed, jumpSpeed * slip.power, slip.isHelped}, to);
        if (!arrives(landing)) return;
        move.hurts |= landing.hurts;
        move.climbs |= landing.climbs && !slip.isHelped;
    }
    spots_[size_t(from)].moves.push_back(move);
}

ReachGraph::Landing ReachGraph::Fly(Flight flight, int goal) const {
    Landing landing;
    bool hasTouchedDown = false;
    while (landing.spot == kNone && flight.time < kLongestFlight) {
        const Vec2 before = flight.feet;
        for (const RoomShape::Opening& opening : shape_.openings)
            if (opening.side == RoomShape::Side::Up) flight.PullInto(opening);
        flight.Step();
        landing.doorways |= DoorwaysAt(flight.feet);
        landing.spot = FindLanding(flight, before.y, goal);
        if (flight.isSupported && flight.feet == before) break; // stuck on an edge
        if (hasTouchedDown && !flight.isSupported) return {};   // it grazed one, and a real hero may stay there
        hasTouchedDown = flight.hasFlown && flight.isSupported;
    }
    landing.seconds = flight.time;
    landing.hurts = flight.wasHurt;
    landing.climbs = flight.hasClimbed;
    return landing;
}

// A platform is only there for a flight that is meant for it. An opening takes whoever comes.
int ReachGraph::FindLanding(const Flight& flight, float heightBefore, int goal) const {
    for (int index : spotsInAir_) {
        const Spot& spot = (*this)[index];
        const bool wasAbove = heightBefore > spot.feet.y, isAbove = flight.feet.y > spot.feet.y;
        if (wasAbove == isAbove) continue;
        const float aside = std::abs(flight.feet.x - spot.feet.x);
        if (spot.lift == kNone ? aside < kThroughOpening : index == goal && wasAbove && aside < kOnPlatform)
            return index;
    }
    return flight.hasFlown && flight.isSupported ? SpotAt(flight.feet) : kNone;
}

float ReachGraph::JumpSpeedAt(Vec2 feet) const {
    for (const RoomShape::Spring& spring : shape_.springs)
        if (std::abs(feet.x - spring.position.x) < kOnSpring &&
            std::abs(feet.y - spring.position.y) < RoomDrawing::kRow)
            return spring.speed;
    return hero_measures::kJumpSpeed;
}
