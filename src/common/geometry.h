#pragma once
#include "common/direction.h"
#include "engine/physics/physics.h"

namespace CommonTools {
Vec3 DirectionToVector3(Direction direction); // any other value gives down

inline Vec2 Rotate(Vec2 v, float radians) { // counter-clockwise
    return {v.x * std::cos(radians) - v.y * std::sin(radians), v.x * std::sin(radians) + v.y * std::cos(radians)};
}
constexpr Vec2 Perpendicular(Vec2 v) { // turned 90 degrees counter-clockwise
    return {-v.y, v.x};
}

inline RayHit RaycastFromTo(Vec2 from, Vec2 to, LayerMask layer) {
    return Physics::Ray(from, to - from, (to - from).Length(), layer);
}
// Casts a ray of `length` toward `to`; it may end before or beyond `to`.
inline RayHit RaycastFromTo(Vec2 from, Vec2 to, int length, LayerMask layer) {
    return Physics::Ray(from, to - from, float(length), layer);
}

// Returns the layers that the heroes' shots damage.
inline LayerMask EnemyAndBarrelLayerMask() {
    return {"Enemy", "Barrel"};
}
}
