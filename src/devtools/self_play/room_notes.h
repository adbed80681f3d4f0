#pragma once
#include <cmath>
#include <deque>
#include <memory>

struct Level;

// Both players of an online run write down what they must agree on when they leave a room, for .ci/together. In the
// frame in which a client follows its host out it reads nothing more, so both do it at the same point of the run.
class RoomNotes {
public:
    void Look();                                         // before each frame
    double LeftAt() const { return at_; }                // the time of the last change of rooms
    bool IsPagePlayed() const { return wasPagePlayed_; } // no loading screen is up

private:
    void NoteRoomsBehind(bool leavesPage);
    void NoteLeaving(bool leavesRoom);

    std::weak_ptr<Level> room_;
    std::deque<std::pair<std::shared_ptr<Level>, double>> behind_; // rooms that the heroes have just left, and when
    bool wasPagePlayed_ = false, isPageTurning_ = false;
    bool isLost_ = false; // the run, since the heroes came into this room
    double at_ = -INFINITY;
};
