#pragma once
#include "common/types/damage_callbacks.h"
#include "engine/objects/component.h"

class Animator;
class DamageableObjectEnemy;
class ShootingObject;
class SpiderStateMachine;

// Turns a spider into a spider bot, which opens its body and fires at a hero it sees. The bot's ShootingObject only
// looks and aims.
class SpiderActionControl : public Component, public IOnChangeIsFrozen, public IOnChangeIsPoison {
public:
    Ref<Animator> bodyAnimator;
    float timeToShoot = 2, afterLandingShootDelay = 1.2f; // seconds
    Ref<SceneObject> landParticles;                       // a template
    FIELDS(bodyAnimator, timeToShoot, afterLandingShootDelay, landParticles)
    NEEDS("bodyAnimator states: Opened", "bodyAnimator parameters: Open Shoot", "states: FallStart Fall Move",
          "parameters: Door Land")

    Routine CloseWhenFalling(); // for the drop from a hatch

    void Start() override;
    void Update() override;
    void Collided(const Collision& collision) override;
    void OnChangeIsFrozen(bool isFrozen) override;
    void OnChangeIsPoison(bool isPoisoned) override;

private:
    void BecomeEliteOnce(const DamageableObjectEnemy& enemy);
    void Fall();
    void Land(Animator& legs);
    void EndFall();
    Routine WalkOn();
    void Attack();

    Ref<ShootingObject> shootingObject;
    Ref<SpiderStateMachine> spiderStateMachine;
    float actualTimeToShoot = 0;
    bool isFalling = false, isEliteInitialized = false, hasTouchedGround = false;
};
