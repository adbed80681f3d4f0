/*
 * Samples a position at each `step` into a list of limited length, from which GetPosition reads by
 * counting steps back from the newest end.
 */
#include "common/position_history.h"

#include "engine/time.h"

void PositionHistory::ClearHistory() {
    positionHistory.clear();
    positionHistory.reserve(size_t(historyCount) + 1);
    positionHistory.push_back(Position());
}

void PositionHistory::Update() {
    updateTimer -= Time::Delta();
    // A long frame adds several equal samples, so that places in the list still stand for time.
    while (updateTimer < 0) {
        updateTimer += step;
        positionHistory.push_back(target ? target->Position() : Position());
        if (int(positionHistory.size()) > historyCount) positionHistory.erase(positionHistory.begin());
    }
}

// Returns the oldest position that is known when asked for an earlier one.
Vec3 PositionHistory::GetPosition(float secondsAgo) {
    if (positionHistory.empty()) ClearHistory();
    const size_t last = positionHistory.size() - 1;
    // With a step of 0.1, 0.32 seconds ago is 3 steps back; a negative time counts as now.
    const size_t stepsBack = size_t(std::max(Round(secondsAgo / step), 0));
    return positionHistory[last - std::min(stepsBack, last)];
}
COMPONENT(PositionHistory)
