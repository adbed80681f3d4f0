#include "enemies/parts/align_with_ground.h"

#include "common/layers.h"

namespace {
constexpr float kDeepest = 2; // it may have been placed so far inside the ground

float ToTenths(float value) {
    return float(Round(value * 10)) / 10;
}
}

// Puts its object on the ground, once, in the first frame in which `offsetFromGround` is set.
void AlignWithGround::Update() {
    const bool isOffsetSet = offsetFromGround != Vec2();
    if (!isOffsetSet) return;
    StandOnNearestGround();
    SetEnabled(false);
}

// The ground is below the object or, with `anyWall`, on any of its four sides. Without any, it stays where it is.
void AlignWithGround::StandOnNearestGround() {
    RayHit nearest;
    Rotation turnOnNearest;
    float leastDistance = std::numeric_limits<float>::infinity();
    const int sides = anyWall ? 4 : 1;
    for (int side = 0; side < sides; ++side) {
        const Rotation turn(90 * float(side)); // of the object when it stands there
        const RayHit ground = FindGround(turn);
        if (!ground) continue;
        const float distance = (ground.point - Position()).Length();
        if (distance >= leastDistance) continue;
        leastDistance = distance;
        nearest = ground;
        turnOnNearest = turn;
    }
    if (nearest) StandOn(nearest.point, turnOnNearest);
}

// Looks for the ground on which the object would stand if it were turned like this.
RayHit AlignWithGround::FindGround(Rotation turn) const {
    const Vec2 up = (turn * offsetFromGround).Unit();
    return Physics::Ray(Vec2(Position()) + up * kDeepest, -up, maxRaycastDistance, kGround);
}

void AlignWithGround::StandOn(Vec2 point, Rotation turn) {
    const Vec2 foot = roundPosition ? Vec2{ToTenths(point.x), ToTenths(point.y)} : point;
    const Vec2 offset = turn * offsetFromGround;
    SetPosition({foot + offset + offset.Unit() * additionalOffset, Position().z});
    Object().SetWorldRotation(turn);
}
COMPONENT(AlignWithGround)
