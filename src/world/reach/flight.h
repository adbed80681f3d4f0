#pragma once
#include "world/reach/clearance.h"

#include <optional>

// What a player presses to get through the air. Times are seconds since the take-off.
struct Leap {
    static constexpr float kNever = 1e6f;
    enum class Start { Jump, Drop, RunOff }; // Drop is down through a floor, RunOff over an edge

    Start start = Start::Jump;
    float steerFrom = 0; // until then straight up or down, from then on toward `targetX` and no further
    float dashAt = kNever;
    float releaseAt = kNever; // of the jump button
    float targetX = 0;
};

// A leap worked out step by step, without a hero. The real one has assists that pull it onto whatever it nearly misses.
// A plain flight has fewer of them, and a helped one more, so the real one lies between the two.
class Flight {
public:
    static constexpr float kStep = 1 / 30.f; // seconds

    Flight(const Clearance& clearance, Vec2 from, const Leap& leap, float jumpSpeed, bool isHelped = false);

    void Step();
    void SpeedUpInto(const RoomShape::Opening& ceilingOpening); // before a step
    bool HasLanded() const { return hasFlown && isSupported; }
    float RestingHeight() const; // where it would come down if it were steered no further

    Vec2 feet;
    float upwardSpeed = 0; // units a second; below 0 while it falls
    float time = 0;
    int column = 0;
    bool isSupported = false, hasFlown = false;
    bool wasHurt = false;    // by spikes on the way
    bool hasClimbed = false; // it needed the lift that a hero gets who jumps against a wall just below its top

private:
    void MoveSideways(float by);
    void EnterColumn(int nextColumn, const Clearance::Span& gap);
    const Clearance::Span* GapBeside(int side) const;
    void ClimbWall(int side);
    std::optional<float> TopOfWall(int side) const;
    bool GetsUpAlone(float top) const;
    void MoveUpOrDown();
    void KeepBelowCeiling();
    bool IsSetDownOnFloor(float groundBefore) const;
    float GroundBelow() const;
    float HighestEdgeBeside() const;
    float GroundBeside(int otherColumn) const;

    const Clearance& clearance_;
    const Leap leap_;
    const bool isHelped_; // by extra assists
    const Clearance::Span* gap_;
    bool isReleased_ = false;
};
