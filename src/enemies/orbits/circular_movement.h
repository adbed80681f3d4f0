#pragma once
#include "common/types/damage_callbacks.h"
#include "engine/objects/component.h"

// Moves its object on a circle: shield generators, a boss's drones, a ring of projectiles. The object is destroyed when
// the centre is gone or belongs to a dead enemy.
class CircularMovement : public Component, public IOnDamage {
public:
    Ref<SceneObject> center;
    float radius = 5;
    float startAngle = 0;           // degrees; 360 and more count as 0
    float baseAngleRadians = 0;     // where it is now
    float moveSpeed = 4;            // radians a second
    bool isLookAt = false;          // turns the object toward the centre,
    int lookAngleModification = 90; // plus these degrees
    bool moveLeft = false;          // clockwise
    bool dontStopOnDamage = false;  // otherwise a hit on one generator stops all of that shield for a moment
    FIELDS(center, radius, startAngle, baseAngleRadians, moveSpeed, isLookAt, lookAngleModification, moveLeft,
           dontStopOnDamage)

    float startMoveSpeed = 0;

    void InitialPosition(); // places the object at `startAngle`; call it after setting the fields
    Routine RestoreMoveSpeed();

    void Start() override;
    void Update() override;
    void OnDamage() override;

private:
    bool HasLivingCenter() const;
    void Place();
    void LookAtCenter();
    void PauseAfterHit();
};
