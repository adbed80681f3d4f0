#include "hazards/traps/w03_beam_trap.h"

#include "common/current.h"
#include "enemies/paths/follow_path.h"
#include "world/world.h"

namespace {
constexpr float kFasterEachPage = 2; // units a second
}

int W03BeamTrap::BallsFor(float length) const {
    if (length < float(maxBeamDistanceSmall)) return smallBeamBallsCount;
    if (length < float(maxBeamDistanceMedium)) return mediumBeamBallsCount;
    return length < float(maxBeamDistanceLong) ? longBeamBallsCount : longestBeamBallsCount;
}

// Stretches the beam to the wall across, and puts its balls on it. Called once, when the room stands.
void W03BeamTrap::RaycastOppositeWall() {
    W03LaserTrap::RaycastOppositeWall();
    const float length = (endPointTransform->Position() - startPointTransform->Position()).Length();
    const int count = CurrentRoom()->HasBoss() ? 1 : BallsFor(length);
    if (count > 0) SpreadBalls(count, length);
}

// Spreads so many balls evenly over the way there and back. Those on their way back are counted from where they turn.
void W03BeamTrap::SpreadBalls(int count, float length) {
    const Vec3 start = startPointTransform->Position(), end = endPointTransform->Position();
    const float gapsOneWay = float(count + 1) / 2;
    distanceBetweenBalls = length / gapsOneWay;
    const Vec3 along(direction == Direction::Right ? 1.f : 0.f, direction == Direction::Down ? -1.f : 0.f);
    const Vec3 turningPoint(along.x != 0 ? end.x : start.x, along.y != 0 ? end.y : start.y); // in line with the start
    for (int i = 0; i < count; ++i) {
        const bool isOnItsWayBack = float(i) >= gapsOneWay;
        Vec3 place = start + along * (distanceBetweenBalls * float(i));
        if (isOnItsWayBack) {
            const int gapsFromTurn = i - Round(gapsOneWay);
            place = turningPoint - along * (distanceBetweenBalls * float(gapsFromTurn));
        }
        AddBall(place, isOnItsWayBack);
    }
}

// Each ball moves along the beam and back, faster on each page. On the second one it has the template's speed.
void W03BeamTrap::AddBall(Vec3 place, bool isOnItsWayBack) {
    beamBalls.push_back(Instantiate(beamBallPrefab, place, Rotation(0), Object()));
    FollowPath& follower = *beamBalls.back()->GetComponent<FollowPath>();
    follower.Path = GetComponent<PathDefinition>();
    const int pagesAfterSecond = World::FindInstance()->worldSubIndex - 1; // -1 on the first one
    follower.Speed += kFasterEachPage * float(pagesAfterSecond);
    follower.reverse = isOnItsWayBack;
}
COMPONENT(W03BeamTrap)
