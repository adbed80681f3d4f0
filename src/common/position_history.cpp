#include "common/position_history.h"

#include "engine/time.h"

void PositionHistory::ClearHistory() {
    positionHistory.clear();
    positionHistory.reserve(size_t(historyCount) + 1);
    positionHistory.push_back(Position());
}

void PositionHistory::Update() {
    for (updateTimer -= Time::Delta(); updateTimer < 0; updateTimer += step) {
        positionHistory.push_back(target ? target->Position() : Position());
        if (int(positionHistory.size()) > historyCount) positionHistory.erase(positionHistory.begin());
    }
}

Vec3 PositionHistory::GetPosition(float secondsAgo) {
    if (positionHistory.empty()) ClearHistory();
    size_t back = size_t(std::max(Round(secondsAgo / step), 0));
    return back < positionHistory.size() ? positionHistory[positionHistory.size() - 1 - back] : positionHistory[0];
}
COMPONENT(PositionHistory)
