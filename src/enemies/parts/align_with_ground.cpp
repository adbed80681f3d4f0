#include "enemies/parts/align_with_ground.h"

#include "common/layers.h"
#include "engine/physics/physics.h"

namespace {
constexpr float kDeepest = 2; // it may have been placed so far inside the ground

float ToTenths(float value) {
    return float(Round(value * 10)) / 10;
}
}

void AlignWithGround::Update() {
    if (offsetFromGround == Vec2()) return;
    const Vec3 place = Position();
    float nearest = std::numeric_limits<float>::infinity();
    for (int quarter = 0; quarter < (anyWall ? 4 : 1); ++quarter) {
        const Rotation turn(90 * float(quarter));
        const Vec2 offset = turn * offsetFromGround, up = offset.Unit();
        const RayHit ground = Physics::Ray(Vec2(place) + up * kDeepest, -up, maxRaycastDistance, kGround);
        const float distance = (ground.point - place).Length();
        if (!ground || distance >= nearest) continue;
        nearest = distance;
        const Vec2 foot = roundPosition ? Vec2{ToTenths(ground.point.x), ToTenths(ground.point.y)} : ground.point;
        SetPosition({foot + offset + up * additionalOffset, place.z});
        Object().SetWorldRotation(turn);
    }
    SetEnabled(false);
}
COMPONENT(AlignWithGround)
