#pragma once
#include "engine/objects/component.h"
#include "world/props/removable_trap.h"

class Animator;
class CheckPlayerTrigger;
class SoundTrigger;

// A beam to the opposite wall, which fires when a hero crosses its line.
class W03LaserTrap : public Component, public RemovableTrap {
public:
    Ref<CheckPlayerTrigger> checkPlayerTrigger; // notices heroes while it is disabled, and hurts while it is enabled
    Ref<Animator> animator;
    Ref<SceneObject> startPointTransform, endPointTransform; // of the beam; the second moves to the wall
    Ref<SceneObject> rayStartPointTransform;                 // where the search for that wall begins, outside rock
    Ref<SceneObject> rayTransform;                           // one unit long, and stretched along its y axis
    float glaringTime = 1;                                   // seconds that a shot lasts
    Ref<SoundTrigger> beamActivatedSound;
    FIELDS(checkPlayerTrigger, animator, startPointTransform, rayStartPointTransform, rayTransform, endPointTransform,
           glaringTime, beamActivatedSound)
    NEEDS("animator states: Idle Fire", "animator parameters: Fire Reset")

    float actualGlaringTime = 0; // seconds left

    void Enabled() override;
    void Start() override;
    void Update() override;
    void Disabled() override;

protected:
    virtual void RaycastOppositeWall();
    void StartShot();
    void EndShot();

private:
    Routine MeasureSoon();
};
