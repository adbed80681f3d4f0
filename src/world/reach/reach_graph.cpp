// The spots of a room, the walks and rides between them, and the search. The leaps are in leaps.cpp.
#include "world/reach/reach_graph.h"

#include "world/reach/hero_measures.h"

#include <queue>

namespace {
using Side = RoomShape::Side;
constexpr int kSpotEvery = 4, kFirstSpot = 2; // columns: a spot in the middle of each character of a drawing
constexpr float kWalksOver = 1;               // units up or down from one column to the next
constexpr float kSameGround = 0.9f;           // units up or down between feet and the spot that they are at
constexpr float kExitBeyond = hero_measures::kLeavesBeyond - 0.6f; // units: the last spot of a corridor
constexpr float kStopEvery = 5;                                    // units along the path of a lift
constexpr float kRideSpeed = 3;                                    // units a second, with the wait for the platform
constexpr float kHand = 1.8f;                                      // units above the feet

// Asks whether feet are so far out in the corridor of an opening in a wall that they have left the room.
bool HasLeftByCorridor(const RoomShape::Opening& opening, Vec2 feet) {
    constexpr float kCorridorHeight = 12; // units, both up and down from the opening's middle
    const Vec2 fromOpening = feet - opening.position;
    const bool isInCorridor = std::abs(fromOpening.y) <= kCorridorHeight;
    if (isInCorridor && opening.side == Side::Right) return fromOpening.x > kExitBeyond;
    if (isInCorridor && opening.side == Side::Left) return -fromOpening.x > kExitBeyond;
    return false;
}

// Asks whether feet are beyond one of the openings, where nobody stands in this room any more. Below an opening in the
// floor there is nothing of the room, not even to the side.
bool IsOutside(const RoomShape& shape, Vec2 feet) {
    return std::ranges::any_of(shape.openings, [&](const RoomShape::Opening& opening) {
        const bool isBelowFloor = opening.side == Side::Down && feet.y < opening.position.y;
        return isBelowFloor || HasLeftByCorridor(opening, feet);
    });
}

// Returns the corners of a path, and points between them, so that they are never far apart.
std::vector<Vec2> PointsAlong(const std::vector<Vec2>& path) {
    std::vector<Vec2> points;
    for (size_t i = 0; i + 1 < path.size(); ++i) {
        const Vec2 corner = path[i], next = path[i + 1];
        const int pieces = std::max(1, int(std::ceil((next - corner).Length() / kStopEvery)));
        for (int piece = 0; piece < pieces; ++piece) points.push_back(Lerp(corner, next, float(piece) / float(pieces)));
    }
    if (!path.empty()) points.push_back(path.back());
    return points;
}

// Returns the points at which heroes get on and off a lift.
std::vector<Vec2> StopsOf(const RoomShape::Lift& lift) {
    const std::vector<Vec2> points = PointsAlong(lift.path);
    if (!lift.isOneWay) return points;
    if (points.size() <= 2) return {};
    return {points.begin() + 1, points.end() - 1}; // not where the platform comes and goes
}
}

ReachGraph::ReachGraph(RoomShape shape) : shape_(std::move(shape)), clearance_(shape_) {
    FindSpots();
    FindWalks();
    FindExits();
    for (size_t lift = 0; lift < shape_.lifts.size(); ++lift) FindRides(int(lift));
    // Leaps come last, because they lead to all of these spots.
    for (size_t spot = 0; spot < spots_.size(); ++spot) FindLeaps(int(spot));
}

int ReachGraph::AddSpot(Vec2 feet) {
    const int index = int(spots_.size());
    spots_.push_back({.feet = feet, .ledge = index}); // a ledge of its own, until a walk joins it to another
    return index;
}

// Finds where a hero can stand on ground.
void ReachGraph::FindSpots() {
    spotsByColumn_.resize(clearance_.Columns());
    for (int column = kFirstSpot; column < clearance_.Columns(); column += kSpotEvery)
        for (float y : clearance_.Footholds(column)) {
            const Vec2 feet(clearance_.Middle(column), y);
            if (IsOutside(shape_, feet)) continue;
            const int spot = AddSpot(feet);
            spots_[spot].hurts = clearance_.Hurts(column, y);
            spotsByColumn_[column].push_back(spot);
        }
}

// Connects neighbouring spots by walks, and joins those between which a hero can walk both ways to ledges.
void ReachGraph::FindWalks() {
    for (int spot = 0; spot < int(spots_.size()); ++spot) { // from left to right, as JoinLedgeOnLeft needs it
        const int left = NextSpotOnFoot(spots_[spot], -1), right = NextSpotOnFoot(spots_[spot], 1);
        if (left != kNone) AddWalk(spot, left);
        if (right != kNone) AddWalk(spot, right);
        if (left != kNone) JoinLedgeOnLeft(spot, left);
    }
}

// Makes a spot a part of its left neighbour's ledge, which is complete up to there. A hero must be able to walk back,
// too, and spikes must hurt on both spots or on none.
void ReachGraph::JoinLedgeOnLeft(int spot, int left) {
    const Spot& neighbour = (*this)[left];
    const bool isSameLedge = neighbour.hurts == spots_[spot].hurts && NextSpotOnFoot(neighbour, 1) == spot;
    if (isSameLedge) spots_[spot].ledge = neighbour.ledge;
}

void ReachGraph::AddWalk(int from, int to) {
    const Spot &start = (*this)[from], &end = (*this)[to];
    spots_[from].moves.push_back({.kind = Move::Kind::Walk,
                                  .from = from,
                                  .to = to,
                                  .seconds = std::abs(end.feet.x - start.feet.x) / hero_measures::kRunSpeed,
                                  .hurts = end.hurts,
                                  .doorways = DoorwaysAt(end.feet)});
}

// Returns the next spot to that side, -1 for left and 1 for right; kNone if a wall or an edge is in the way. There are
// spots in every fourth column (kSpotEvery), and the ground may rise and fall a little from one column to the next.
int ReachGraph::NextSpotOnFoot(const Spot& spot, int side) const {
    int column = clearance_.ColumnAt(spot.feet.x);
    float y = spot.feet.y;
    for (int step = 0; step < kSpotEvery; ++step) {
        column += side;
        const Clearance::Span* gap = clearance_.GapAt(column, y);
        if (!gap) gap = clearance_.GapAt(column, y + kWalksOver); // up a slope
        if (!gap) return kNone;
        const float ground = clearance_.SupportBelow(column, *gap, y);
        const bool wouldFall = ground < y - kWalksOver;
        if (wouldFall) return kNone;
        y = ground;
    }
    return SpotAt({clearance_.Middle(column), y});
}

// Finds the spot of each opening, at which a hero leaves the room. An opening that nobody gets out of has kNone.
void ReachGraph::FindExits() {
    for (int i = 0; i < int(shape_.openings.size()); ++i) {
        const RoomShape::Opening& opening = shape_.openings[i];
        const bool isInWall = opening.side == Side::Left || opening.side == Side::Right;
        const int exit = isInWall ? FindExitInWall(opening) : AddExitInAir(opening);
        if (exit != kNone) spots_[exit].opening = i;
        exits_.push_back(exit);
    }
}

// Adds the spot of an opening in a floor or a ceiling, through which heroes fall or jump.
int ReachGraph::AddExitInAir(const RoomShape::Opening& opening) {
    const float below = opening.side == Side::Up ? hero_measures::kLeavesBelow : 0;
    const int exit = AddSpot(opening.position - Vec2(0, below));
    spotsInAir_.push_back(exit);
    return exit;
}

// Returns the last spot of the corridor behind the opening.
int ReachGraph::FindExitInWall(const RoomShape::Opening& opening) const {
    constexpr float kStillInside = 0.1f; // units: beyond the end there are no spots
    const float outward = opening.side == Side::Right ? 1 : -1;
    const Vec2 endOfCorridor = opening.position + Vec2(outward * (kExitBeyond - kStillInside), 0);
    // Looks from the opening's height downward, because in a low corridor only feet near the ground fit.
    for (float below = 0; below < hero_measures::kHeight; below += kSameGround) {
        const int exit = SpotBelow(endOfCorridor - Vec2(0, below));
        if (exit != kNone) return exit;
    }
    return kNone;
}

// Adds a spot at each stop of a lift that is safe, and connects neighbouring stops. A stop in spikes or rock ends the
// ride, and a new one begins behind it.
void ReachGraph::FindRides(int lift) {
    const RoomShape::Lift& shape = shape_.lifts[lift];
    int previous = kNone;
    for (const Vec2 feet : StopsOf(shape)) {
        const int column = clearance_.ColumnAt(feet.x);
        const bool isSafe = clearance_.GapAt(column, feet.y) && !clearance_.Hurts(column, feet.y);
        const int stop = isSafe ? AddStop(feet, lift) : kNone;
        const bool canRideOn = previous != kNone && stop != kNone;
        if (canRideOn) AddRide(previous, stop);
        if (canRideOn && !shape.isOneWay) AddRide(stop, previous);
        previous = stop;
    }
}

// Adds a spot at which heroes get on and off that lift.
int ReachGraph::AddStop(Vec2 feet, int lift) {
    const int stop = AddSpot(feet);
    spots_[stop].lift = lift;
    spotsInAir_.push_back(stop);
    return stop;
}

void ReachGraph::AddRide(int from, int to) {
    const float seconds = ((*this)[to].feet - (*this)[from].feet).Length() / kRideSpeed;
    spots_[from].moves.push_back({Move::Kind::Ride, from, to, seconds});
}

// Returns a bit for each opening in whose doorway a hero at this place would be.
uint32_t ReachGraph::DoorwaysAt(Vec2 feet) const {
    constexpr float kBrushes = 0.2f; // units of the hero that may reach into one
    const Box hero = Box::Of(feet - Vec2(hero_measures::kWidth / 2, 0),
                             feet + Vec2(hero_measures::kWidth / 2, hero_measures::kHeight))
                         .Grown(-kBrushes);
    uint32_t bits = 0;
    for (size_t i = 0; i < shape_.openings.size(); ++i)
        if (shape_.openings[i].doorway.Meets(hero)) bits |= 1u << i;
    return bits;
}

// Returns the nearest spot on this ground, at most `within` units to the side; kNone if there is none.
int ReachGraph::SpotAt(Vec2 feet, float within) const {
    const int first = std::max(0, clearance_.ColumnAt(feet.x - within));
    const int last = std::min(clearance_.Columns() - 1, clearance_.ColumnAt(feet.x + within));
    int nearest = kNone;
    float shortest = std::numeric_limits<float>::infinity(); // squared distance
    for (int column = first; column <= last; ++column)
        for (int spot : spotsByColumn_[column]) {
            const Vec2 way = (*this)[spot].feet - feet;
            const bool isOnThisGround = std::abs(way.y) <= kSameGround;
            if (!isOnThisGround || way.LengthSquared() >= shortest) continue;
            shortest = way.LengthSquared();
            nearest = spot;
        }
    return nearest;
}

// Returns the spot at which a hero lands who falls from that point; kNone if there is none.
int ReachGraph::SpotBelow(Vec2 point) const {
    const int column = clearance_.ColumnAt(point.x);
    const Clearance::Span* gap = clearance_.GapAt(column, point.y);
    if (!gap) return kNone;
    const float ground = clearance_.SupportBelow(column, *gap, point.y);
    return SpotAt({point.x, ground}, hero_measures::kWidth);
}

// Returns where a hero first stands who comes in through this opening.
int ReachGraph::Arrival(int opening) const {
    const RoomShape::Opening& way = shape_.openings[opening];
    if (way.side == Side::Up) return SpotBelow(way.position);
    if (way.side == Side::Down) return ArrivalFromBelow(way.position);
    return Exit(opening);
}

// Returns the spot above an opening in the floor: whoever comes in there is lifted onto the first floor above it.
int ReachGraph::ArrivalFromBelow(Vec2 opening) const {
    float lowest = std::numeric_limits<float>::infinity();
    for (const RoomShape::Floor& floor : shape_.floors) {
        const bool isAbove = floor.left < opening.x && floor.right > opening.x && floor.y >= opening.y;
        if (isAbove) lowest = std::min(lowest, floor.y);
    }
    const Clearance::Span* shaft = clearance_.GapAt(clearance_.ColumnAt(opening.x), opening.y);
    const bool isWayFree = shaft && lowest <= shaft->high; // never without a floor, as `lowest` is infinite then
    return isWayFree ? SpotAt({opening.x, lowest}) : kNone;
}

// Asks whether the target is near enough, with no rock in the way.
bool ReachGraph::HasShot(int spot, Vec2 target, float range) const {
    const Vec2 hand = (*this)[spot].feet + Vec2(0, kHand);
    return (target - hand).LengthSquared() < range * range && clearance_.IsInSight(hand, target);
}

// Finds the cheapest ways from this spot to all others, by Dijkstra's algorithm: the cheapest spot that is still open
// is settled next. The routes point to moves of this graph, which never change once it is made.
ReachGraph::Routes ReachGraph::Search(int from, const std::function<float(const Move&)>& cost) const {
    Routes routes{std::vector(spots_.size(), Routes::kBarred), std::vector<const Move*>(spots_.size())};
    using Entry = std::pair<float, int>; // the cost so far, and the spot
    std::priority_queue<Entry, std::vector<Entry>, std::greater<>> open;
    routes.costs[from] = 0;
    open.push({0, from});
    while (!open.empty()) {
        const auto [soFar, spot] = open.top();
        open.pop();
        const bool isOutdated = soFar > routes.costs[spot]; // a cheaper way was found since
        if (isOutdated) continue;
        for (const Move& move : (*this)[spot].moves) {
            const float total = soFar + cost(move);
            if (total >= routes.costs[move.to]) continue;
            routes.costs[move.to] = total;
            routes.lastMoves[move.to] = &move;
            open.push({total, move.to});
        }
    }
    return routes;
}

// Returns the moves that lead to the spot, in their order. They are found by going back from the end.
std::vector<const ReachGraph::Move*> ReachGraph::Routes::To(int spot) const {
    std::vector<const Move*> moves;
    for (const Move* move = lastMoves[spot]; move; move = lastMoves[move->from]) moves.push_back(move);
    std::ranges::reverse(moves);
    return moves;
}
