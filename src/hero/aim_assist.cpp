#include "hero/aim_assist.h"

namespace {
constexpr float kAllAround = 360, kWiderForBosses = 1.75f;
constexpr float kFarthest = 55, kFarthestBoss = 100;           // units
constexpr float kCovered = 50;                                 // so many times worse than a clear shot
constexpr float kAfterLostTarget = 100'000;                    // more than any other score
constexpr float kFullAssist = 2000, kFullAssistForLock = 1500; // degrees, beside which the real angle hardly matters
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

// Returns how badly a target suits; the one with the lowest score is aimed at. Best are those that are near, and close
// to where the stick points.
float aim_assist::Score(Mode mode, const Shot& shot) {
    float distance = shot.distance;
    if (shot.isCovered) distance *= kCovered;

    float angle = shot.angle;
    if (mode == Mode::Full) { // so much is added that only the distance counts, and whether he was aimed at before
        const bool wasAimedAt = shot.isLock || shot.isDeadLock;
        angle += wasAimedAt ? kFullAssistForLock : kFullAssist;
    }

    // For a moment the aim rests where an enemy has died, whoever else is near: all others score worse. A broken crate
    // doesn't hold it.
    const bool isRestingPlace = shot.isDeadLock && !shot.isBreakable;
    const float score = distance * angle;
    return isRestingPlace ? score : score + kAfterLostTarget;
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
