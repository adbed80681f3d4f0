#pragma once
#include "world/reach/reach_graph.h"

#include <optional>
#include <string>

// A place in a room, with what messages call it.
struct Landmark {
    std::string name;
    Vec2 position;
};

// What a hero must be able to get to, besides the openings.
struct RoomGoals {
    std::vector<Landmark> spawnPoints; // heroes also begin at these
    std::vector<Landmark> packages;    // it must stand there
    std::vector<Landmark> enemies;     // it must have a shot at them
};

// A hero who is at `from` can't get to `to`.
struct Stranding {
    Landmark from, to;
    std::string hint;
};

// Proves that a hero gets from every opening and spawn point to every opening and goal: without touching spikes, and
// whichever other openings are walled up. From wherever else it may fall, it must at least get back. Returns the first
// way that fails, since one missing floor usually cuts off many.
std::optional<Stranding> FindStranding(const ReachGraph& graph, const RoomGoals& goals);
