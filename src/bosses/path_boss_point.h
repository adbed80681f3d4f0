#pragma once
#include "engine/objects/component.h"

// A point over which bosses fly. In a mesh of them, priorities draw a boss toward the hero and away from where it has
// just been.
class PathBossPoint : public Component {
public:
    enum Side { Down, Up, Left, Right, kSides }; // of two equally good neighbours the earlier one is taken

    bool isBehindScene = false; // it lies in the rock, so walls don't cut it off from its neighbours
    FIELDS(isBehindScene)

    std::array<Ref<PathBossPoint>, kSides> closestNeighbours;
    std::array<Ref<PathBossPoint>, kSides> neighbours; // the same, without those that a wall cuts off
    int priority = 0;
    int playerHighPriority = 8;  // added to it while the hero is close
    bool isBeingVisited = false; // clears the priority in the next frame

    // `overlap` widens the four directions, in eighths of a turn, so that a diagonal point counts for two.
    void FindNeighbours(const std::vector<Ref<PathBossPoint>>& points, float overlap);
    bool IsPlayerClose() const;
    int GetSumPriority() const;
    Ref<PathBossPoint> GetNeighbourWithHighestPriority() const; // none when it has no neighbour

    void Update() override;

private:
    int PriorityBeside(Side side) const;
    void GiveOrTakeBonus();

    bool highPriority = false; // the hero's bonus is applied
};
