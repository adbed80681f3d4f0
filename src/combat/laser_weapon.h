#pragma once
#include "combat/firearm.h"
#include "engine/physics/physics.h"

// A gun whose beam reaches to the first obstacle.
class LaserWeapon : public Firearm {
public:
    // Makes the scaled object's y as long as the way from the beam to what it meets, or to one certain object on the
    // way. A beam never gets longer than 60.
    static RayHit CalculateAndScaleBeamLength(const Ref<SceneObject>& beamTransform,
                                              const Ref<SceneObject>& beamTransformToScale, Vec2 direction,
                                              int beamRange, LayerMask additionalMask);
    static RayHit CalculateAndScaleBeamLength(const Ref<SceneObject>& beamTransform,
                                              const Ref<SceneObject>& beamTransformToScale, Vec2 direction,
                                              int beamRange, const Ref<SceneObject>& transfromForCheckCollision,
                                              LayerMask additionalMask);
};
