#include "hero/aim_assist.h"

namespace {
constexpr float kAllAround = 360, kWiderForBosses = 1.75f;
constexpr float kFarthest = 55, kFarthestBoss = 100; // units
constexpr float kCovered = 50;                       // so many times worse than a clear shot
constexpr float kBehindDeadLock = 100000;
// With full assist the angle hardly matters: the nearest enemy is aimed at, and rather the one that was before.
constexpr float kNearestFirst = 2000, kLockFirst = 1500;
}

// Returns the search cone, in degrees to each side of the stick's direction. A thumb that has left the stick finds a
// freshly locked target in any direction.
float aim_assist::Cone(Mode mode, bool isStickIdle, bool hasBoss, bool isLockFresh) {
    if (isStickIdle && (isLockFresh || mode == Mode::Full)) return kAllAround;
    float degrees = 35;
    if (mode == Mode::Medium) degrees = 25;
    if (mode == Mode::Low) degrees = 10;
    return hasBoss ? degrees * kWiderForBosses : degrees;
}

bool aim_assist::IsInReach(float distance, bool hasBoss) {
    return distance >= kNearest && distance <= (hasBoss ? kFarthestBoss : kFarthest);
}

// Returns how badly a target suits: the lowest score wins. Near ones win, and those close to where the stick points.
float aim_assist::Score(Mode mode, const Shot& shot) {
    float angle = shot.angle;
    if (mode == Mode::Full) angle += shot.isLock || shot.isDeadLock ? kLockFirst : kNearestFirst;
    const float cover = shot.isCovered ? kCovered : 1;
    const float score = cover * shot.distance * angle;
    const bool comesFirst = shot.isDeadLock && !shot.isBreakable;
    return comesFirst ? score : score + kBehindDeadLock;
}

// Turns `from` toward `to` by at most `radians`, and changes its length by at most `length`.
Vec2 aim_assist::Turn(Vec2 from, Vec2 to, float radians, float length) {
    const bool hasNoAngle = from == Vec2() || to == Vec2();
    if (hasNoAngle) {
        const Vec2 way = to - from;
        return way.Length() <= length ? to : from + way.Unit() * length;
    }
    const Rotation turned = Rotation(from.Angle()).Toward(Rotation(to.Angle()), radians / kDegrees);
    return turned * Vec2(Toward(from.Length(), to.Length(), length), 0);
}
