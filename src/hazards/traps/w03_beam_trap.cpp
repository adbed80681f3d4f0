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

// Called once, when the room stands. The beam is stretched to the wall across, and gets balls: the longer, the more.
void W03BeamTrap::RaycastOppositeWall() {
    W03LaserTrap::RaycastOppositeWall();
    const float length = (endPointTransform->Position() - startPointTransform->Position()).Length();
    const int count = CurrentRoom()->HasBoss() ? 1 : BallsFor(length);
    if (count > 0) SpreadBalls(count, length);
}

// Puts balls on the beam with equal gaps. The first half is on the way there, counted from the start, and the rest on
// the way back, counted from where they turn. Beams up and to the left have a single ball, which begins at the start.
void W03BeamTrap::SpreadBalls(int count, float length) {
    const float gapsOneWay = float(count + 1) / 2;
    distanceBetweenBalls = length / gapsOneWay;
    const bool goesRight = direction == Direction::Right, goesDown = direction == Direction::Down;
    const Vec3 gap(goesRight ? distanceBetweenBalls : 0, goesDown ? -distanceBetweenBalls : 0);
    const Vec3 start = startPointTransform->Position(), end = endPointTransform->Position();
    const Vec3 turningPoint(goesRight ? end.x : start.x, goesDown ? end.y : start.y); // in line with the start
    for (int i = 0; i < count; ++i) {
        const bool isOnItsWayBack = float(i) >= gapsOneWay;
        if (isOnItsWayBack)
            AddBall(turningPoint - gap * float(i - Round(gapsOneWay)), isOnItsWayBack);
        else
            AddBall(start + gap * float(i), isOnItsWayBack);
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
