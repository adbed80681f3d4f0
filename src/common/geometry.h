#pragma once
#include "common/direction.h"
#include "engine/physics/physics.h"

namespace CommonTools {
Vec3 DirectionToVector3(Direction direction); // what is no direction is down

inline Vec2 Rotate(Vec2 v, float radians) { // counter-clockwise
    return {v.x * std::cos(radians) - v.y * std::sin(radians), v.x * std::sin(radians) + v.y * std::cos(radians)};
}
constexpr Vec2 Perpendicular(Vec2 v) { // a quarter turn on
    return {-v.y, v.x};
}

inline RayHit RaycastFromTo(Vec2 from, Vec2 to, LayerMask layer) {
    return Physics::Ray(from, to - from, (to - from).Length(), layer);
}
// Over this length, wherever between or beyond the two points it ends.
inline RayHit RaycastFromTo(Vec2 from, Vec2 to, int length, LayerMask layer) {
    return Physics::Ray(from, to - from, float(length), layer);
}

// What the heroes' shots are meant for.
inline LayerMask EnemyAndBarrelLayerMask() {
    return {"Enemy", "Barrel"};
}
}
