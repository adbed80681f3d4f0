#pragma once
#include "combat/beams/laser_weapon.h"

// Stretches a beam that an animation turns, from `origin` through `ahead` to the first hero or wall.
inline void MeasureBossBeam(const Ref<SceneObject>& origin, const Ref<SceneObject>& stretched,
                            const Ref<SceneObject>& ahead) {
    constexpr int kRange = 60; // units
    LaserWeapon::CalculateAndScaleBeamLength(origin, stretched, ahead->Position() - origin->Position(), kRange,
                                             {"Player"});
}
