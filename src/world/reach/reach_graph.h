#pragma once
#include "world/reach/flight.h"

#include <functional>

// Where a hero can stand in a room, and how it gets from one such spot to another. Every move still works when it is
// begun a little early or late, so that it can really be played. The content builder proves on it that no room strands
// a player, and the self-playing run follows it. Making one takes a millisecond or two for each cell of the room.
class ReachGraph {
public:
    static constexpr int kNone = -1;

    struct Move {
        enum class Kind { Walk, Leap, Ride };
        Kind kind;
        int from, to; // spots
        float seconds;
        Leap leap;
        bool hurts = false;    // it touches spikes
        bool climbs = false;   // it needs the hero's help up a wall, which not every player finds
        uint32_t doorways = 0; // a bit for each opening that must not be walled up
    };
    struct Spot {
        Vec2 feet;
        bool hurts = false;
        int ledge = kNone;   // the same for spots with nothing but a walk between them
        int lift = kNone;    // it is there only while that lift's platform passes
        int opening = kNone; // heroes leave the room here; in a floor or ceiling this spot is in the air
        std::vector<Move> moves;
    };
    // The cheapest ways from one spot to all others.
    struct Routes {
        static constexpr float kBarred = std::numeric_limits<float>::infinity();
        std::vector<float> costs;           // by spot
        std::vector<const Move*> lastMoves; // by spot

        bool Reaches(int spot) const { return spot != kNone && costs[spot] < kBarred; }
        std::vector<const Move*> To(int spot) const;
    };

    explicit ReachGraph(RoomShape shape);

    const RoomShape& Shape() const { return shape_; }
    const std::vector<Spot>& Spots() const { return spots_; }
    const Spot& operator[](int spot) const { return spots_[spot]; }

    // These four give kNone where there is no such spot.
    int SpotAt(Vec2 feet, float within = 0.5f) const; // the nearest one on ground, at most so far to the side
    int SpotBelow(Vec2 point) const;                  // where a hero lands who falls from there
    int Arrival(int opening) const;                   // where a hero first stands who comes in there
    int Exit(int opening) const { return exits_[opening]; }
    bool HasShot(int spot, Vec2 target, float range) const; // the target is near, and no rock is in the way

    Routes Search(int from, const std::function<float(const Move&)>& cost) const; // a cost of kBarred forbids a move

private:
    struct Landing {
        int spot = kNone;
        float seconds = 0;
        bool hurts = false, climbs = false;
        uint32_t doorways = 0;
    };

    void FindSpots();
    void FindWalks();
    void AddWalk(int from, int to);
    void JoinLedgeOnLeft(int spot, int left);
    int NextSpotOnFoot(const Spot& spot, int side) const;
    void FindExits();
    int AddExitInAir(const RoomShape::Opening& opening);
    int FindExitInWall(const RoomShape::Opening& opening) const;
    void FindRides(int lift);
    int AddStop(Vec2 feet, int lift);
    void AddRide(int from, int to);
    int ArrivalFromBelow(Vec2 opening) const;

    // Through the air: leaps.cpp. `side` is -1 for left and 1 for right.
    void FindLeaps(int from);
    bool IsWorthTrying(const Leap& leap, int from, float side) const;
    bool HasRoomBelow(const Spot& spot) const;
    bool CanWalk(const Spot& spot, float side) const;
    void AimAtGroundBelow(int from, const Leap& leap, float side);
    void AimAtSpotsInAir(int from, const Leap& leap, float side);
    void TryLeap(int from, Leap leap, int to);
    void AddLeap(int from, const Leap& leap, const Landing& landing);
    bool IsNeedless(int from, int to) const;
    bool IsAsGoodAsLeap(const Move& known, int to) const;
    bool IsOnLedgeOf(const Landing& landing, int spot) const;
    std::optional<Landing> LandWithSlips(int from, const Leap& leap, int to, Landing planned) const;
    Landing Fly(Flight flight, int goal) const;
    void FlyOn(Flight& flight) const;
    bool HasReachedInAir(int spot, const Flight& flight, float heightBefore, int goal) const;
    int FindLanding(const Flight& flight, float heightBefore, int goal) const;
    const RoomShape::Spring* SpringAt(Vec2 feet) const;
    float JumpSpeedAt(Vec2 feet) const;

    int AddSpot(Vec2 feet);
    uint32_t DoorwaysAt(Vec2 feet) const;

    RoomShape shape_;
    Clearance clearance_;
    std::vector<Spot> spots_;
    std::vector<std::vector<int>> spotsByColumn_; // those on ground
    std::vector<int> spotsInAir_;                 // of lifts, and of openings in floors and ceilings
    std::vector<int> exits_;                      // by opening
};
