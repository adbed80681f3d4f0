#include "hero/aim_assist.h"

namespace {
constexpr float kAllAround = 360, kWiderForBosses = 1.75f;
constexpr float kFarthest = 55, kFarthestBoss = 100; // units
constexpr float kCovered = 50;                       // so many times worse than a clear shot
constexpr float kBehindDeadLock = 100000;
// With full assist the angle hardly matters: the nearest enemy is aimed at, and rather the one that was before.
constexpr float kNearestFirst = 2000, kLockFirst = 1500;
}

float aim_assist::Cone(Mode mode, bool isStickIdle, bool hasBoss, bool isLockFresh) {
    if (isStickIdle && (isLockFresh || mode == Mode::Full)) return kAllAround;
    const float degrees = mode == Mode::Low ? 10 : mode == Mode::Medium ? 25 : 35;
    return hasBoss ? degrees * kWiderForBosses : degrees;
}

bool aim_assist::IsInReach(float distance, bool hasBoss) {
    return distance >= kNearest && distance <= (hasBoss ? kFarthestBoss : kFarthest);
}

float aim_assist::Score(Mode mode, const Shot& shot) {
    const float offset = mode != Mode::Full ? 0 : shot.isLock || shot.isDeadLock ? kLockFirst : kNearestFirst;
    const float score = (shot.isCovered ? kCovered : 1) * shot.distance * (shot.angle + offset);
    return shot.isDeadLock && !shot.isBreakable ? score : score + kBehindDeadLock;
}

Vec2 aim_assist::Turn(Vec2 from, Vec2 to, float radians, float length) {
    if (from == Vec2() || to == Vec2()) {
        const Vec2 way = to - from;
        return way.Length() <= length ? to : from + way.Unit() * length;
    }
    const Rotation turned = Rotation(from.Angle()).Toward(Rotation(to.Angle()), radians / kDegrees);
    return turned * Vec2(Toward(from.Length(), to.Length(), length), 0);
}
