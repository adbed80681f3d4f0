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

// Returns how far a point lies outside of an opening in a wall; a number far below 0 for other openings and other
// heights.
float Beyond(const RoomShape::Opening& opening, Vec2 point) {
    constexpr float kCorridorHeight = 12;
    const Vec2 way = point - opening.position;
    if (std::abs(way.y) > kCorridorHeight) return -Leap::kNever;
    return opening.side == Side::Right ? way.x : opening.side == Side::Left ? -way.x : -Leap::kNever;
}
}

ReachGraph::ReachGraph(RoomShape shape) : shape_(std::move(shape)), clearance_(shape_) {
    FindSpots();
    FindWalks();
    FindExits();
    for (size_t lift = 0; lift < shape_.lifts.size(); ++lift) FindRides(int(lift));
    for (size_t spot = 0; spot < spots_.size(); ++spot) FindLeaps(int(spot));
}

int ReachGraph::AddSpot(Vec2 feet) {
    spots_.push_back({.feet = feet, .ledge = int(spots_.size())});
    return spots_.back().ledge;
}

void ReachGraph::FindSpots() {
    spotsByColumn_.resize(size_t(clearance_.Columns()));
    for (int column = kFirstSpot; column < clearance_.Columns(); column += kSpotEvery)
        for (float y : clearance_.Footholds(column)) {
            const Vec2 feet(clearance_.Middle(column), y);
            if (std::ranges::any_of(shape_.openings, [&](const auto& opening) {
                    const bool isBelow = opening.side == Side::Down && y < opening.position.y;
                    return isBelow || Beyond(opening, feet) > kExitBeyond;
                }))
                continue;
            spotsByColumn_[size_t(column)].push_back(AddSpot(feet));
            spots_.back().hurts = clearance_.Hurts(column, y);
        }
}

void ReachGraph::FindWalks() {
    const auto walk = [&](const Spot& from, int side) {
        int column = clearance_.ColumnAt(from.feet.x);
        float y = from.feet.y;
        for (int step = 0; step < kSpotEvery; ++step) {
            column += side;
            const Clearance::Span* gap = clearance_.GapAt(column, y);
            if (!gap) gap = clearance_.GapAt(column, y + kWalksOver);
            if (!gap) return kNone;
            const float ground = clearance_.SupportBelow(column, *gap, y);
            if (ground < y - kWalksOver) return kNone;
            y = ground;
        }
        return SpotAt({clearance_.Middle(column), y});
    };
    // Spots are numbered from left to right, so the one on the left knows its ledge already.
    for (int from = 0; from < int(spots_.size()); ++from)
        for (int side : {-1, 1}) {
            Spot& spot = spots_[size_t(from)];
            const int to = walk(spot, side);
            if (to == kNone) continue;
            const Spot& next = (*this)[to];
            spot.moves.push_back({.kind = Move::Kind::Walk,
                                  .from = from,
                                  .to = to,
                                  .seconds = std::abs(next.feet.x - spot.feet.x) / hero_measures::kRunSpeed,
                                  .hurts = next.hurts,
                                  .doorways = DoorwaysAt(next.feet)});
            if (side < 0 && next.hurts == spot.hurts && walk(next, 1) == from) spot.ledge = next.ledge;
        }
}

void ReachGraph::FindExits() {
    for (const RoomShape::Opening& opening : shape_.openings) {
        int exit = kNone;
        if (opening.side == Side::Up || opening.side == Side::Down) {
            exit = AddSpot(opening.position - Vec2(0, opening.side == Side::Up ? hero_measures::kLeavesBelow : 0));
            spotsInAir_.push_back(exit);
        } else {
            const float outward = opening.side == Side::Right ? 1 : -1;
            // In a low corridor only feet near the ground fit.
            for (float below = 0; exit == kNone && below < hero_measures::kHeight; below += kSameGround)
                exit = SpotBelow(opening.position + Vec2(outward * (kExitBeyond - 0.1f), -below));
        }
        if (exit != kNone) spots_[size_t(exit)].opening = int(exits_.size());
        exits_.push_back(exit);
    }
}

// A platform is got on and off at stops along its path. One that goes one way has none where it comes and goes.
void ReachGraph::FindRides(int lift) {
    const auto& [path, isOneWay] = shape_.lifts[size_t(lift)];
    std::vector<Vec2> stops;
    for (size_t i = 0; i < path.size(); ++i) {
        const Vec2 next = path[std::min(i + 1, path.size() - 1)];
        const int pieces = std::max(1, int(std::ceil((next - path[i]).Length() / kStopEvery)));
        for (int piece = 0; piece < pieces; ++piece) stops.push_back(Lerp(path[i], next, float(piece) / float(pieces)));
    }
    const size_t ends = isOneWay ? 1 : 0;
    int before = kNone;
    for (size_t i = ends; i + ends < stops.size(); ++i) {
        const int column = clearance_.ColumnAt(stops[i].x);
        if (!clearance_.GapAt(column, stops[i].y) || clearance_.Hurts(column, stops[i].y)) {
            before = kNone;
            continue;
        }
        const int stop = AddSpot(stops[i]);
        spots_.back().lift = lift;
        spotsInAir_.push_back(stop);
        if (before != kNone) {
            const float seconds = (stops[i] - stops[i - 1]).Length() / kRideSpeed;
            spots_[size_t(before)].moves.push_back({Move::Kind::Ride, before, stop, seconds});
            if (!isOneWay) spots_.back().moves.push_back({Move::Kind::Ride, stop, before, seconds});
        }
        before = stop;
    }
}

uint32_t ReachGraph::DoorwaysAt(Vec2 feet) const {
    constexpr float kBrushes = 0.2f; // units of the hero that may reach into one
    const Box hero = Box::Of(feet - Vec2(hero_measures::kWidth / 2, 0),
                             feet + Vec2(hero_measures::kWidth / 2, hero_measures::kHeight))
                         .Grown(-kBrushes);
    uint32_t bits = 0;
    for (size_t i = 0; i < shape_.openings.size(); ++i) bits |= uint32_t(shape_.openings[i].doorway.Meets(hero)) << i;
    return bits;
}

int ReachGraph::SpotAt(Vec2 feet, float within) const {
    int best = kNone;
    float nearest = Leap::kNever;
    const int last = std::min(clearance_.Columns() - 1, clearance_.ColumnAt(feet.x + within));
    for (int column = std::max(0, clearance_.ColumnAt(feet.x - within)); column <= last; ++column)
        for (int spot : spotsByColumn_[size_t(column)]) {
            const Vec2 way = (*this)[spot].feet - feet;
            if (std::abs(way.y) > kSameGround || way.LengthSquared() >= nearest) continue;
            nearest = way.LengthSquared();
            best = spot;
        }
    return best;
}

int ReachGraph::SpotBelow(Vec2 point) const {
    const int column = clearance_.ColumnAt(point.x);
    const Clearance::Span* gap = clearance_.GapAt(column, point.y);
    if (!gap) return kNone;
    return SpotAt({point.x, clearance_.SupportBelow(column, *gap, point.y)}, hero_measures::kWidth);
}

// Whoever comes in from below is lifted onto the first floor above the opening.
int ReachGraph::Arrival(int opening) const {
    const RoomShape::Opening& way = shape_.openings[size_t(opening)];
    if (way.side == Side::Up) return SpotBelow(way.position);
    if (way.side != Side::Down) return Exit(opening);
    float lowest = Leap::kNever;
    for (const RoomShape::Floor& floor : shape_.floors)
        if (floor.left < way.position.x && floor.right > way.position.x && floor.y >= way.position.y)
            lowest = std::min(lowest, floor.y);
    const Clearance::Span* shaft = clearance_.GapAt(clearance_.ColumnAt(way.position.x), way.position.y);
    return shaft && lowest <= shaft->high ? SpotAt({way.position.x, lowest}) : kNone;
}

bool ReachGraph::HasShot(int spot, Vec2 target, float range) const {
    const Vec2 hand = (*this)[spot].feet + Vec2(0, kHand);
    return (target - hand).LengthSquared() < range * range && clearance_.IsInSight(hand, target);
}

ReachGraph::Routes ReachGraph::Search(int from, const std::function<float(const Move&)>& cost) const {
    Routes routes{std::vector(spots_.size(), Routes::kBarred), std::vector<const Move*>(spots_.size())};
    using Entry = std::pair<float, int>;
    std::priority_queue<Entry, std::vector<Entry>, std::greater<>> open;
    open.push({routes.costs[size_t(from)] = 0, from});
    while (!open.empty()) {
        const auto [soFar, spot] = open.top();
        open.pop();
        if (soFar > routes.costs[size_t(spot)]) continue;
        for (const Move& move : (*this)[spot].moves) {
            const float total = soFar + cost(move);
            if (total >= routes.costs[size_t(move.to)]) continue;
            routes.lastMoves[size_t(move.to)] = &move;
            open.push({routes.costs[size_t(move.to)] = total, move.to});
        }
    }
    return routes;
}

std::vector<const ReachGraph::Move*> ReachGraph::Routes::To(int spot) const {
    std::vector<const Move*> moves;
    for (const Move* move = lastMoves[size_t(spot)]; move; move = lastMoves[size_t(move->from)]) moves.push_back(move);
    std::ranges::reverse(moves);
    return moves;
}
