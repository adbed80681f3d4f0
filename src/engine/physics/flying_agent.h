#pragma once
#include "engine/objects/event.h"

struct Box;
struct Shape;

// Where flyers and crawlers of a room can go. Made from the room's terrain once and kept with the room.
class FlightMap : public Component {
public:
    std::vector<Vec2> outline;                // in the world; free inside
    std::vector<std::vector<Vec2>> obstacles; // solid inside
    float clearance = 0.75f;                  // kept from every wall
    FIELDS(outline, obstacles, clearance)

    void Generate();
    void MakeCurrent(); // agents use the current map; without one they fly straight
    static Ref<FlightMap> Current();

    // The target itself, or the reachable point nearest to it.
    Vec2 NearestReachable(Vec2 from, Vec2 target) const;
    // Where a flyer that is too near to a wall gets away from it: the nearest free point that no wall hides from it.
    Vec2 WayOut(Vec2 from) const;
    // Corners of a way around the walls, the target last. False when there is none.
    bool FindWay(Vec2 from, Vec2 target, std::vector<Vec2>& corners) const;
    bool IsClear(Vec2 from, Vec2 to) const; // a straight flight is possible

private:
    static constexpr int kNoCell = -1;
    static constexpr int kBlocked = 0; // the region of all cells in rock or too near to a wall
    bool IsFree(int cell) const { return regions_[size_t(cell)] != kBlocked; }
    int CellAt(Vec2 point) const; // kNoCell outside of the map
    Vec2 CenterOf(int cell) const;
    template <class Accept> int NearestCell(Vec2 point, float within, const Accept& accept) const;
    int NearestFree(Vec2 point) const;
    int StartFrom(Vec2 point) const;
    void LayCells(const Box& area);
    void BlockNear(Vec2 a, Vec2 b);
    void NumberRegions(const std::vector<Shape>& walls);
    void FillRegion(int start, int region);
    void AddCellsBetween(int start, int end, std::vector<Vec2>& points) const;
    template <class Visit> void VisitNeighbours(int cell, const Visit& visit) const;
    const std::vector<int>& FindNextCells(int start, int end) const;
    void PullTight(Vec2 start, const std::vector<Vec2>& way, std::vector<Vec2>& corners) const;
    float EstimateCost(int from, int to) const;
    bool MayStep(int cell, int right, int up) const;
    std::vector<int> regions_; // by cell: the number of its connected region, or kBlocked
    Vec2 corner_;
    int width_ = 0, height_ = 0;
};

// Takes its object around walls to a destination. Switch it off and on at any time; its settings act at once.
class FlyingAgent : public Component {
public:
    float maxSpeed = 10;
    float accelerationRate = 2; // a second, from 0 (standing) to 1 (full speed)
    float decelerationRate = 2; // larger ones arrive more slowly
    float turningSpeed = 0;     // degrees a second toward the direction of movement; 0: it doesn't turn its object
    float mass = 20;            // heavy ones change direction slowly
    float slowingDistance = 3;
    float maxForce = 100;
    bool closestIfUnreachable = true; // else an unreachable destination stops it
    FIELDS(maxSpeed, accelerationRate, decelerationRate, turningSpeed, mass, slowingDistance, maxForce,
           closestIfUnreachable)

    Event<> whenArrived;

    void SetDestination(Vec2 destination);
    void Stop();
    bool HasGoal() const { return hasGoal_; }
    Vec2 Goal() const { return goal_; }                 // exactly the destination when that can be reached
    Vec2 MovingDirection() const { return direction_; } // length 1, or zero while it stands
    bool HasFinishedTurning() const;

    void LateUpdate() override; // moves the object
    void Disabled() override;

protected:
    // For agents with steps of their own: a push toward a point, at full speed or slowing down near it.
    Vec2 Seek(Vec2 target) const;
    Vec2 Arrive(Vec2 target) const;
    static Vec2 Truncate(Vec2 vector, float length);
    float acceleration = 0; // ramps from 0 to 1 while it speeds up

private:
    void SetGoal(Vec2 goal);
    void FindWay();
    void SkipSeenCorners();
    void TurnToward(Vec2 point, float seconds);
    void RestAtGoal();
    Vec2 PushToNextCorner() const;
    void Accelerate(float seconds);
    void AvoidWalls(const FlightMap& map, float seconds);
    Vec2 destination_; // as it was asked for
    Vec2 goal_;        // the place nearest to it that can be reached
    Vec2 velocity_, direction_;
    std::vector<Vec2> way_; // corners still to pass, the next one first and the goal last
    float untilNextLook_ = 0;
    bool hasGoal_ = false;
};
