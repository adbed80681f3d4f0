#include "hero/aim_assist.h"

namespace {
constexpr float kAllAround = 360, kWiderForBosses = 1.75f;
constexpr float kFarthest = 55, kFarthestBoss = 100;       // units
constexpr float kUnhittable = 50;                          // so many times worse than a clear shot
constexpr float kAfterRestingPlace = 100'000;              // more than any other score
constexpr float kAngleForAll = 2000, kAngleForLock = 1500; // degrees, beside which the real angle hardly matters

// Score multiplies the distance by this. With full help it hardly counts where the player points, but who is nearest,
// and whom he was aiming at. So the same large angle is added for all others, and a smaller one for that enemy.
float AngleThatCounts(aim_assist::Mode mode, const aim_assist::Shot& shot) {
    if (mode != aim_assist::Mode::Full) return shot.angle;
    const bool wasAimedAt = shot.isLock || shot.isDeadLock;
    return shot.angle + (wasAimedAt ? kAngleForLock : kAngleForAll);
}
}

// Returns how far off the stick's direction a target may be, in degrees to each side. When nobody holds the stick, it
// may be anywhere: always with full help, and else for as long as the lock on the last target is fresh.
float aim_assist::Cone(Mode mode, bool isStickIdle, bool hasBoss, bool isLockFresh) {
    if (isStickIdle && (isLockFresh || mode == Mode::Full)) return kAllAround;
    float degrees = 35; // with high or full help
    if (mode == Mode::Medium) degrees = 25;
    if (mode == Mode::Low) degrees = 10;
    return hasBoss ? degrees * kWiderForBosses : degrees;
}

bool aim_assist::IsInReach(float distance, bool hasBoss) {
    return distance >= kNearest && distance <= (hasBoss ? kFarthestBoss : kFarthest);
}

// Returns how badly a target suits: the one with the lowest score is aimed at. Best are those that are near, and close
// to where the stick points.
float aim_assist::Score(Mode mode, const Shot& shot) {
    const float distance = shot.cantBeHit ? shot.distance * kUnhittable : shot.distance;
    const float score = distance * AngleThatCounts(mode, shot);
    // The place where an enemy has just died comes before all others, so that the aim rests there for a moment. That of
    // a broken crate doesn't hold it.
    const bool isRestingPlace = shot.isDeadLock && !shot.isBreakable;
    return isRestingPlace ? score : score + kAfterRestingPlace;
}

// Turns `from` toward `to` by at most `radians`, and changes its length by at most `length`. Where one of them has no
// length, and so no direction, it goes straight.
Vec2 aim_assist::Turn(Vec2 from, Vec2 to, float radians, float length) {
    const bool hasNoAngle = from == Vec2() || to == Vec2();
    if (hasNoAngle) return Toward(from, to, length);
    const Rotation angle = Rotation(from.Angle()).Toward(Rotation(to.Angle()), radians / kDegrees);
    const float newLength = Toward(from.Length(), to.Length(), length);
    return angle * Vec2(newLength, 0);
}
