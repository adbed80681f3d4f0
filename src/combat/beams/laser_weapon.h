#pragma once
#include "combat/firearm.h"
#include "common/types/damage_callbacks.h"
#include "engine/physics/physics.h"

// A gun whose beam reaches to the first hero or wall, for a while after each InitShoot. The beam lies along the y axis
// of its object and is drawn one unit long. Its animator goes from Hidden through IdleStart to Idle while Visible is
// set, and back through End; only in Idle does it hurt.
class LaserWeapon : public Firearm, public IOnChangeIsFrozen {
public:
    Ref<Animator> beamAnimator;
    Ref<Collider> beamCollider; // on the object that is stretched
    int range = 60;
    float shootTime = 2; // seconds
    FIELDS(beamAnimator, beamCollider, range, shootTime)

    float actualShootTime = 2; // seconds left

    // These make the scaled object's y as long as the way from the beam to what it meets, walls included. A beam never
    // gets longer than 60.
    static RayHit CalculateAndScaleBeamLength(const Ref<SceneObject>& beamTransform,
                                              const Ref<SceneObject>& beamTransformToScale, Vec2 direction,
                                              int beamRange, LayerMask additionalMask);
    // To one certain object, through all before it.
    static RayHit CalculateAndScaleBeamLength(const Ref<SceneObject>& beamTransform,
                                              const Ref<SceneObject>& beamTransformToScale, Vec2 direction,
                                              int beamRange, const Ref<SceneObject>& transfromForCheckCollision,
                                              LayerMask additionalMask);
    // Growing by one frame from the length that it had, over that part of the way at most.
    static RayHit CalculateAndScaleBeamLength(const Ref<SceneObject>& beamTransform,
                                              const Ref<SceneObject>& beamTransformToScale, Vec2 direction,
                                              int beamRange, float& lastFrameDistance, LayerMask additionalMask,
                                              float timeScaleModifier);

    void InitShoot() override;
    void BreakOff(); // the beam is gone at once, also while it only warns
    void OnChangeIsFrozen(bool isFrozen) override;

    void Start() override;
    void Update() override;
    void Disabled() override { BreakOff(); } // by a stun, or with its room

protected:
    bool IsBeamOff() const; // or going out
    void ShowShooting(bool isShooting) const;

private:
    void CloseShot();

    bool wasSoundPlayed = false;
};
