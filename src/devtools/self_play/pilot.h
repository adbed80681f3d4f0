#pragma once
#include "devtools/self_play/survey.h"
#include "world/reach/reach_graph.h"

#include <map>
#include <optional>

class Controls;
class FollowPath;
class PlatformerCharacter2D;

// Takes the hero through a room along its reach graph, by pressing keys. It keeps no route: whenever the hero has
// ground under its feet the way is sought from there, so a blow, a missed jump or another goal need no care. A move
// that failed costs more from then on.
class Pilot {
public:
    enum class Trip { Underway, Arrived, NoWay };

    explicit Pilot(Controls& controls) : controls_(controls) {}

    // First in each frame of play. It surveys a new room, and steers a hero who is in the air.
    void Look(const Ref<PlatformerCharacter2D>& hero);

    // One of these in each frame, for as long as the goal holds.
    Trip GoTo(const std::function<bool(int spot)>& isGoal); // the nearest such spot of the graph
    Trip GoTo(Vec2 place, float within);
    Trip Leave(const Ref<LevelEntrance>& entrance); // is under way until the room changes

    // Until the next frame nobody else steers. So an errand can take the hero somewhere while the next one shoots.
    void KeepCourse() { isCourseKept_ = true; }
    // Something bars the way that he was on. He looks for another one.
    void TurnBack();

    const ReachGraph& Graph() const { return *graph_; }
    void Play(const ReachGraph::Move& move); // from where the hero stands; GoTo does this move by move
    bool IsLeaping() const { return leap_ != nullptr; }
    int Spot() const { return spot_; } // where the hero stands; kNone in the air

private:
    using Move = ReachGraph::Move;

    // The room.
    void SurveyIfChanged();
    void SurveyRoom(const Ref<Scene>& room, size_t stamp);
    void RememberIfDrawnIn();

    // How the hero gets on.
    bool WasCarriedAway() const;
    void WatchProgress();
    bool IsWedged() const;
    int Locate();
    int StopNearestTo(const FollowPath& platform) const;
    void CheckWalk();

    // The way.
    int CheapestOf(const std::function<bool(int spot)>& isGoal) const;
    Trip Follow(const std::vector<const Move*>& route);
    int Draught(const Move& leap) const;
    float Cost(const Move& move) const;
    void Blame(const Move& move);

    // The next move on it.
    void Walk(const Move& move);
    bool LineUp(const Move& move);
    bool IsTimeFor(const Move& move) const;
    void WaitFor(const Move& move);
    void BeginLeap(const Move& move);
    Ref<FollowPath> PlatformToMeet(const Move& leap) const;
    Ref<FollowPath> PlatformAt(int spot, float inSeconds, float within) const;

    // The leap that is being played. Times are seconds since its take-off.
    bool IsHeldByOpening() const;
    void SteerLeap();
    bool HasLanded(float time) const;
    void PressKeysOfLeap(float time);
    bool HasArrived() const;
    bool IsOnToes() const;
    void EndLeap();

    // What else moves him.
    void SteerFall();
    void SteerToSafeGround();
    void JumpOut();
    void Wriggle();
    float PlaceToStand(int spot) const;
    float NextX() const;
    bool SteerTo(float x); // true once the hero is there

    Controls& controls_;
    Ref<PlatformerCharacter2D> hero_;

    // The room.
    Ref<Scene> room_;
    size_t stamp_ = 0;
    double nextSurvey_ = 0;
    Survey survey_;
    std::optional<ReachGraph> graph_;
    std::map<const Move*, float> blame_; // seconds on top of a move's own

    // The leaps that ended in another room, because an opening drew the hero in. They are remembered in all rooms, or
    // he would come back and leap again.
    struct LostLeap {
        std::string room;
        Vec2 from, to;
    };
    std::vector<LostLeap> drawnIn_;

    // The hero in it.
    int spot_ = ReachGraph::kNone, routesFrom_ = ReachGraph::kNone;
    ReachGraph::Routes routes_;
    Ref<FollowPath> ridden_;
    Vec2 before_;          // where it was a frame ago
    float blockedFor_ = 0; // seconds of walking without getting on
    Vec2 wedgedAt_;
    float wedgedFor_ = 0;   // seconds that he has run there without getting anywhere
    float liningUpFor_ = 0; // seconds of making for the place of a take-off
    float waitedFor_ = 0;   // seconds of waiting for a platform
    bool isCourseKept_ = false;

    const Move* next_ = nullptr; // on the way that he was sent on last
    const Move* walk_ = nullptr; // under way to the next spot

    // The leap that is being played.
    const Move* leap_ = nullptr;
    Ref<FollowPath> aimedAt_; // the platform that it is to land on
    float leapTime_ = 0;
    bool hasLeftGround_ = false;
};
