#include "world/reach/reach_proof.h"

namespace {
constexpr int kNoSpot = ReachGraph::kNone;
constexpr float kUsesWithin = 2.5f; // units from a package
constexpr float kShootsWithin = 14; // units from an enemy
constexpr float kChest = 1;         // units above the place where an enemy stands

using Routes = ReachGraph::Routes;
using Marks = std::vector<bool>; // by spot

// Where a hero begins: behind an opening or at a spawn point.
struct Entry {
    Landmark landmark;
    int spot;
    uint32_t doorway; // the bit of its own opening, which is never walled up
};

constexpr uint32_t kNoDoorway = 0;
uint32_t DoorwayOf(int opening) {
    return 1u << opening;
}

const char* NameOfOpening(RoomShape::Side side) {
    switch (side) {
    case RoomShape::Side::Up: return "the opening in the ceiling";
    case RoomShape::Side::Right: return "the opening on the right";
    case RoomShape::Side::Down: return "the opening in the floor";
    default: return "the opening on the left";
    }
}

Landmark Describe(const RoomShape::Opening& opening) {
    return {NameOfOpening(opening.side), opening.position};
}

const char* ArrivalHint(RoomShape::Side side) {
    if (side == RoomShape::Side::Down) return "heroes come up onto the first '=' above its middle: draw one";
    if (side == RoomShape::Side::Up)
        return "heroes fall straight down from its middle: they need ground without spikes";
    return "it must be 2 rows high and free of spikes";
}

// Notes the first way that fails.
class Proof {
public:
    Proof(const ReachGraph& graph, const RoomGoals& goals) : graph_(graph), openings_(graph.Shape().openings) {
        FindEntries(goals.spawnPoints);
        for (int i = 0; i < int(openings_.size()); ++i) ExpectWayOut(i);
        for (const Landmark& package : goals.packages) ExpectUseOf(package);
        for (const Landmark& enemy : goals.enemies) ExpectShotAt(enemy);
        if (!entries_.empty()) ExpectWayBack(entries_.front());
    }

    std::optional<Stranding> stranding;

private:
    void Note(Stranding found) {
        if (!stranding) stranding = std::move(found);
    }

    void FindEntries(const std::vector<Landmark>& spawnPoints) {
        for (int i = 0; i < int(openings_.size()); ++i)
            AddEntry({Describe(openings_[i]), graph_.Arrival(i), DoorwayOf(i)}, ArrivalHint(openings_[i].side));
        for (const Landmark& point : spawnPoints) {
            const int spot = graph_.SpotBelow(point.position + Vec2(0, kChest));
            AddEntry({point, spot, kNoDoorway}, "a hero needs 3 columns and 2 rows");
        }
        for (const Entry& entry : entries_) reached_.push_back(FindRoutes(entry, kNoDoorway));
    }

    void AddEntry(const Entry& entry, const char* hint) {
        const bool isSafe = entry.spot != kNoSpot && !graph_[entry.spot].hurts;
        if (isSafe)
            entries_.push_back(entry);
        else
            Note({entry.landmark, {"safe ground", entry.landmark.position}, hint});
    }

    // Returns the safe and easy ways from there while all other openings are walled up, except `alsoOpen`.
    Routes FindRoutes(const Entry& entry, uint32_t alsoOpen) const {
        const uint32_t walled = ~(entry.doorway | alsoOpen);
        return graph_.Search(entry.spot, [walled](const ReachGraph::Move& move) {
            const bool isBarred = move.hurts || move.climbs || (move.doorways & walled);
            return isBarred ? Routes::kBarred : move.seconds;
        });
    }

    void ExpectWayOut(int opening) {
        const int exit = graph_.Exit(opening);
        if (exit == kNoSpot) return;
        Expect(Describe(openings_[opening]), DoorwayOf(opening), [exit](int spot) { return spot == exit; });
    }

    void ExpectUseOf(const Landmark& package) {
        Expect(package, kNoDoorway,
               [&](int spot) { return (graph_[spot].feet - package.position).Length() < kUsesWithin; });
    }

    void ExpectShotAt(const Landmark& enemy) {
        const Vec2 chest = enemy.position + Vec2(0, kChest);
        Expect(enemy, kNoDoorway, [&](int spot) { return graph_.HasShot(spot, chest, kShootsWithin); });
    }

    // A hero must get from every entry to a spot that is at the goal. An opening is open when it is the goal.
    void Expect(const Landmark& goal, uint32_t doorwayOfGoal, const std::function<bool(int spot)>& isAtGoal) {
        for (size_t i = 0; i < entries_.size(); ++i) {
            if (LeadToGoal(reached_[i], isAtGoal)) continue;
            const bool isOpening = doorwayOfGoal != kNoDoorway;
            if (isOpening && LeadToGoal(FindRoutes(entries_[i], doorwayOfGoal), isAtGoal)) continue;
            Note({entries_[i].landmark, goal, "it jumps 4 rows up, and spikes are no floor"});
            return;
        }
    }

    bool LeadToGoal(const Routes& routes, const std::function<bool(int spot)>& isAtGoal) const {
        for (int spot = 0; spot < int(graph_.Spots().size()); ++spot)
            if (routes.Reaches(spot) && isAtGoal(spot)) return true;
        return false;
    }

    // Any move will do here, since a player who has fallen into a pit tries everything.
    void ExpectWayBack(const Entry& home) {
        const Routes anywhere = graph_.Search(home.spot, [](const ReachGraph::Move& move) { return move.seconds; });
        const Marks getsBack = FindWaysTo(home.spot);
        for (int spot = 0; spot < int(getsBack.size()); ++spot) {
            const bool leavesRoom = graph_[spot].opening != kNoSpot;
            const bool isPit = anywhere.Reaches(spot) && !getsBack[spot] && !leavesRoom;
            if (!isPit) continue;
            Note({{"the pit", graph_[spot].feet}, home.landmark, "give it a way out"});
            return;
        }
    }

    // Marks the spots from which a hero gets to this one.
    Marks FindWaysTo(int goal) const {
        Marks found(graph_.Spots().size());
        found[goal] = true;
        bool hasGrown = true;
        while (hasGrown) {
            hasGrown = false;
            for (const ReachGraph::Spot& spot : graph_.Spots())
                for (const ReachGraph::Move& move : spot.moves) {
                    const bool isNew = found[move.to] && !found[move.from];
                    if (!isNew) continue;
                    found[move.from] = true;
                    hasGrown = true;
                }
        }
        return found;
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
