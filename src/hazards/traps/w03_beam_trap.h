#pragma once
#include "common/direction.h"
#include "hazards/traps/w03_laser_trap.h"

// Balls of light that shuttle along a harmless beam, on the PathDefinition of this object.
class W03BeamTrap : public W03LaserTrap {
public:
    Ref<SceneObject> beamBallPrefab;                                                  // with a FollowPath
    int maxBeamDistanceSmall = 0, maxBeamDistanceMedium = 0, maxBeamDistanceLong = 0; // units
    int smallBeamBallsCount = 0, mediumBeamBallsCount = 0, longBeamBallsCount = 0, longestBeamBallsCount = 0;
    Direction direction = Direction::Down; // the balls are spread out only for Down and Right
    FIELDS(beamBallPrefab, maxBeamDistanceSmall, maxBeamDistanceMedium, maxBeamDistanceLong, smallBeamBallsCount,
           mediumBeamBallsCount, longBeamBallsCount, longestBeamBallsCount, direction)

    float distanceBetweenBalls = 10;
    std::vector<Ref<SceneObject>> beamBalls;

    int BallsFor(float length) const;

    void Enabled() override {}
    void Update() override {}
    void Disabled() override {}

private:
    void RaycastOppositeWall() override;
    void FillBeam();
    void SpreadBalls(int count, float length);
    Vec3 GapBetweenBalls() const;
    Vec2 TurningPoint() const;
    void AddBall(Vec3 place, bool isOnItsWayBack);
};
