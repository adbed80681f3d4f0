#include "world/reach/reach_proof.h"

#include <utility>

namespace {
constexpr int kNoSpot = ReachGraph::kNone;
constexpr float kUsesWithin = 2.5f; // units from a package
constexpr float kShootsWithin = 14; // units from an enemy
constexpr float kChest = 1;         // units above the place where an enemy stands

using Routes = ReachGraph::Routes;
using Marks = std::vector<bool>; // by spot

struct Entry {
    Landmark landmark;
    int spot;
    uint32_t doorway; // its own is open
};

Landmark Describe(const RoomShape::Opening& opening) {
    constexpr const char* kNames[] = {"the opening in the ceiling", "the opening on the right",
                                      "the opening in the floor", "the opening on the left"};
    return {kNames[int(opening.side)], opening.position};
}

const char* ArrivalHint(RoomShape::Side side) {
    if (side == RoomShape::Side::Down) return "heroes come up onto the first '=' above its middle: draw one";
    if (side == RoomShape::Side::Up)
        return "heroes fall straight down from its middle: they need ground without spikes";
    return "it must be 2 rows high and free of spikes";
}

class Proof {
public:
    Proof(const ReachGraph& graph, const RoomGoals& goals) : graph_(graph), openings_(graph.Shape().openings) {
        FindEntries(goals.spawnPoints);
        for (size_t i = 0; i < openings_.size(); ++i) {
            const int exit = graph.Exit(int(i));
            if (exit != kNoSpot) Expect(Describe(openings_[i]), 1u << i, [&](int spot) { return spot == exit; });
        }
        for (const Landmark& package : goals.packages)
            Expect(package, 0, [&](int spot) { return (graph[spot].feet - package.position).Length() < kUsesWithin; });
        for (const Landmark& enemy : goals.enemies)
            Expect(enemy, 0,
                   [&](int spot) { return graph.HasShot(spot, enemy.position + Vec2(0, kChest), kShootsWithin); });
        if (!entries_.empty()) ExpectWayBack(entries_.front());
    }

    std::optional<Stranding> stranding;

private:
    void Note(Stranding found) {
        if (!stranding) stranding = std::move(found);
    }

    void FindEntries(const std::vector<Landmark>& spawnPoints) {
        const auto add = [&](const Landmark& landmark, int spot, uint32_t doorway, const char* hint) {
            if (spot == kNoSpot || graph_[spot].hurts)
                Note({landmark, {"safe ground", landmark.position}, hint});
            else
                entries_.push_back({landmark, spot, doorway});
        };
        for (size_t i = 0; i < openings_.size(); ++i)
            add(Describe(openings_[i]), graph_.Arrival(int(i)), 1u << i, ArrivalHint(openings_[i].side));
        for (const Landmark& point : spawnPoints)
            add(point, graph_.SpotBelow(point.position + Vec2(0, kChest)), 0, "a hero needs 3 columns and 2 rows");
        for (const Entry& entry : entries_) reached_.push_back(Reach(entry, 0));
    }

    Routes Reach(const Entry& entry, uint32_t alsoOpen) const {
        return graph_.Search(entry.spot, [walled = ~(entry.doorway | alsoOpen)](const ReachGraph::Move& move) {
            return move.hurts || move.climbs || (move.doorways & walled) ? Routes::kBarred : move.seconds;
        });
    }

    void Expect(const Landmark& goal, uint32_t doorway, const std::function<bool(int)>& isThere) {
        for (size_t i = 0; i < entries_.size(); ++i) {
            const auto getsThere = [&](const Routes& routes) {
                for (int spot = 0; spot < int(graph_.Spots().size()); ++spot)
                    if (routes.Reaches(spot) && isThere(spot)) return true;
                return false;
            };
            if (getsThere(reached_[i]) || (doorway && getsThere(Reach(entries_[i], doorway)))) continue;
            Note({entries_[i].landmark, goal, "it jumps 4 rows up, and spikes are no floor"});
            return;
        }
    }

    // Any move will do here, since a player who has fallen into a pit tries everything.
    void ExpectWayBack(const Entry& home) {
        const Routes anywhere = graph_.Search(home.spot, [](const ReachGraph::Move& move) { return move.seconds; });
        Marks getsBack(graph_.Spots().size());
        getsBack[size_t(home.spot)] = true;
        for (bool hasGrown = true; std::exchange(hasGrown, false);)
            for (const ReachGraph::Spot& spot : graph_.Spots())
                for (const ReachGraph::Move& move : spot.moves)
                    if (getsBack[size_t(move.to)] && !getsBack[size_t(move.from)])
                        hasGrown = getsBack[size_t(move.from)] = true;
        for (int spot = 0; spot < int(getsBack.size()); ++spot) {
            if (!anywhere.Reaches(spot) || getsBack[size_t(spot)] || graph_[spot].opening != kNoSpot) continue;
            Note({{"the pit", graph_[spot].feet}, home.landmark, "give it a way out"});
            return;
        }
    }

    const ReachGraph& graph_;
    const std::vector<RoomShape::Opening>& openings_;
    std::vector<Entry> entries_;
    std::vector<Routes> reached_; // by entry, with all other openings walled up
};
}

std::optional<Stranding> FindStranding(const ReachGraph& graph, const RoomGoals& goals) {
    return Proof(graph, goals).stranding;
}
