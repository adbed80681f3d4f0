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

// Called once, when the room stands.
void W03BeamTrap::RaycastOppositeWall() {
    W03LaserTrap::RaycastOppositeWall(); // stretches the beam
    FillBeam();
}

// Puts balls on the beam: the longer it is, the more.
void W03BeamTrap::FillBeam() {
    const float length = (endPointTransform->Position() - startPointTransform->Position()).Length();
    const int count = CurrentRoom()->HasBoss() ? 1 : BallsFor(length);
    if (count > 0) SpreadBalls(count, length);
}

// Puts balls on the beam with equal gaps. Somewhat more than half of them are on the way there, counted from the start.
// The rest are on the way back, counted from where they turn.
void W03BeamTrap::SpreadBalls(int count, float length) {
    const float gapsOneWay = float(count + 1) / 2;
    distanceBetweenBalls = length / gapsOneWay;
    const Vec3 gap = GapBetweenBalls(), start = startPointTransform->Position(), turningPoint = TurningPoint();
    const int onWayThere = count / 2 + 1;
    for (int i = 0; i < onWayThere; ++i) AddBall(start + gap * float(i), /*isOnItsWayBack=*/false);
    for (int i = onWayThere; i < count; ++i)
        AddBall(turningPoint - gap * float(i - Round(gapsOneWay)), /*isOnItsWayBack=*/true);
}

// Beams up and to the left have a single ball, and so no gap.
Vec3 W03BeamTrap::GapBetweenBalls() const {
    if (direction == Direction::Right) return {distanceBetweenBalls, 0};
    if (direction == Direction::Down) return {0, -distanceBetweenBalls};
    return {};
}

// Returns the end of the beam, but exactly in line with its start.
Vec2 W03BeamTrap::TurningPoint() const {
    Vec2 point = startPointTransform->Position();
    const Vec2 end = endPointTransform->Position();
    if (direction == Direction::Right) point.x = end.x;
    if (direction == Direction::Down) point.y = end.y;
    return point;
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
