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
    NEEDS("beamAnimator states: Hidden IdleStart Idle End", "beamAnimator parameters: Visible")

    float actualShootTime = 2; // seconds left

    // Scales `beamTransformToScale` along y to the distance from the beam to the first thing it hits, walls included. A
    // beam is never longer than 60 units.
    static RayHit CalculateAndScaleBeamLength(const Ref<SceneObject>& beamTransform,
                                              const Ref<SceneObject>& beamTransformToScale, Vec2 direction,
                                              int beamRange, LayerMask additionalMask);
    // This overload ends at `transfromForCheckCollision` and passes through everything before it.
    static RayHit CalculateAndScaleBeamLength(const Ref<SceneObject>& beamTransform,
                                              const Ref<SceneObject>& beamTransformToScale, Vec2 direction,
                                              int beamRange, const Ref<SceneObject>& transfromForCheckCollision,
                                              LayerMask additionalMask);
    // This overload lets the beam grow from `lastFrameDistance` by one frame's worth.
    static RayHit CalculateAndScaleBeamLength(const Ref<SceneObject>& beamTransform,
                                              const Ref<SceneObject>& beamTransformToScale, Vec2 direction,
                                              int beamRange, float& lastFrameDistance, LayerMask additionalMask,
                                              float timeScaleModifier);

    void InitShoot() override;
    void BreakOff(); // ends the beam at once, also during its warning
    void OnChangeIsFrozen(bool isFrozen) override;

    void Start() override;
    void Update() override;
    void Disabled() override { BreakOff(); } // a stun, or the room going to sleep

protected:
    bool IsBeamOff() const;                                      // also true while the beam fades
    bool HasBurned() const { return beamCollider->IsEnabled(); } // in this shot, which disables it when it is over
    void ShowShooting(bool isShooting) const;

private:
    void Burn();
    void CloseShot();
    void UpdateSound();

    bool wasSoundPlayed = false;
};
