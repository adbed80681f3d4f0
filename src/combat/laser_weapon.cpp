/*
 * Casts a ray from the beam's position and stretches a second object's y to the distance found,
 * while callers get the hit itself, without the margin or cap put on the scale.
 */
#include "combat/laser_weapon.h"

namespace {
constexpr float kLongestBeam = 60;

void Stretch(SceneObject& beam, float distance) {
    // The extra 0.1 counts toward the cap: a distance of 12 gives 12.1, but 59.95 gives 60, not
    // 60.05.
    beam.SetLocalScale({beam.LocalScale().x, std::min(distance + 0.1f, kLongestBeam), 0});
}
}

RayHit LaserWeapon::CalculateAndScaleBeamLength(const Ref<SceneObject>& beam, const Ref<SceneObject>& scaled,
                                                Vec2 direction, int beamRange, LayerMask additionalMask) {
    RayHit hit = Physics::Ray(beam->Position(), direction, float(beamRange), additionalMask | kWalls);
    Stretch(*scaled, hit.distance);
    return hit;
}

RayHit LaserWeapon::CalculateAndScaleBeamLength(const Ref<SceneObject>& beam, const Ref<SceneObject>& scaled,
                                                Vec2 direction, int beamRange, const Ref<SceneObject>& wanted,
                                                LayerMask additionalMask) {
    RayHit found;
    // Whatever else the ray meets, walls included, is passed over and doesn't shorten the beam.
    for (const RayHit& hit : Physics::RayAll(beam->Position(), direction, float(beamRange), additionalMask | kWalls))
        if (wanted == &hit.collider->Object()) {
            found = hit;
            break;
        }
    Stretch(*scaled, found.distance);
    return found;
}
COMPONENT(LaserWeapon)
