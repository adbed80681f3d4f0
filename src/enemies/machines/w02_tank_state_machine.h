#pragma once
#include "combat/damage/traits.h"
#include "common/types/damage_callbacks.h"
#include "enemies/state_machine_component.h"

class Animator;
class ParticleSystem;
class PathDefinition;
class Railgun;

// Drives to and fro while its cannon follows the nearest hero, and stops to fire its rail beam. The cannon points left
// at 0 degrees and down at 90.
class W02TankStateMachine : public StateMachineComponent,
                            public IVehicle,
                            public IOnChangeIsFrozen,
                            public IOnChangeIsPoison {
public:
    bool isMoving = true; // along its path
    Ref<Animator> animator;
    Ref<PathDefinition> pathDefinition; // the left end, then the right one
    Ref<SceneObject> tankBody;
    float speed = 0; // units a second
    Ref<SceneObject> cannonPivotTransform, cannon;
    int rotationSpeed = 40;       // degrees a second
    int cannonRotationLimit = 0;  // degrees below the horizontal, on both sides
    float timeBetweenAttacks = 0; // seconds
    Ref<ParticleSystem> particleMove;
    Ref<Railgun> railgun;
    FIELDS(isMoving, animator, pathDefinition, tankBody, speed, cannonPivotTransform, cannon, rotationSpeed,
           cannonRotationLimit, timeBetweenAttacks, particleMove, railgun)
    NEEDS("animator parameters: Move MovingDirection", "tankBody children: Part_01 Part_02")

    float actualSpeed = 0;
    int actualRotationSpeed = 40;
    bool isLookingAtPlayer = false;

    static float CalculateTargetAngle(Vec2 direction);
    void ThisFrameRotation(Vec2 direction, float rotationStep); // the step is in degrees a second

    bool DrivesAlongPath() const override { return isMoving; }
    void Start() override;
    void OnChangeIsFrozen(bool isFrozen) override;
    void OnChangeIsPoison(bool isPoisoned) override;

private:
    struct StateMoving;
    struct StateAttack;

    void LookToRandomSide();
    void TurnCannon(float heroFromTop, float step);

    float actualtimeBetweenAttacks = 0;
};
