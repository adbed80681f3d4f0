#include "enemies/spiders/spider_action_control.h"

#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "common/parts/effects.h"
#include "enemies/enemy_time.h"
#include "enemies/shooters/shooting_object.h"
#include "enemies/spiders/spider_state_machine.h"
#include "engine/animation/animator.h"
#include "engine/physics/collider.h"

namespace {
constexpr float kBotSpeed = 5, kFrozenBotSpeed = 3, kPoisonedBotSpeed = 3.4f; // units a second
constexpr float kFrozenBotWait = 2, kPoisonedBotWait = 1.4f;                  // times its interval
}

void SpiderActionControl::Start() {
    shootingObject = GetComponent<ShootingObject>();
    spiderStateMachine = GetComponent<SpiderStateMachine>();
    shootingObject->canShoot = false;
    spiderStateMachine->isBlockedByDamage = false;
    Effects::Prepare(landParticles);
}

void SpiderActionControl::Update() {
    const DamageableObjectEnemy& enemy = *GetComponent<DamageableObjectEnemy>();
    if (!isEliteInitialized) { // not in Start, because the damage model rolls for an elite in its own Start
        isEliteInitialized = true;
        if (enemy.isElite) timeToShoot *= shootingObject->eliteTimeToFireFactor;
    }
    if (enemy.isDead) return;
    if (isFalling) FinishFall();
    if (isFalling) return; // its fall isn't over yet
    if (shootingObject->SeePlayer())
        Attack();
    else
        bodyAnimator->SetBool("Open", false);
}

// Called in each frame of the fall. Shows how the bot lands once it has touched the ground. When that animation has
// ended, the fall is over, and the bot walks on.
void SpiderActionControl::FinishFall() {
    Animator& legs = *spiderStateMachine->animator;
    // The ground may have come before the state Fall, under a low ceiling or in the ice.
    if (hasTouchedGround && legs.IsIn("Fall")) {
        hasTouchedGround = false;
        legs.SetTrigger("Land");
        Effects::Show(landParticles, Position());
    }
    const bool isOnItsLegs = legs.GetBool("Door") && legs.IsIn("Move"); // CloseWhenFalling has set "Door"
    if (!isOnItsLegs) return;
    isFalling = false;
    StartLastingRoutine(WalkOn());
    actualTimeToShoot = timeToShoot + afterLandingShootDelay;
}

// The machine's Start puts the bot half into the ground and its first Update lifts it out: no picture may come between.
Routine SpiderActionControl::WalkOn() {
    co_await EndOfFrame();
    spiderStateMachine->SetEnabled(true);
}

// The bot opens its body and fires, again and again. After its fall from a hatch it stays closed for a moment: its
// first wait is longer by that.
void SpiderActionControl::Attack() {
    const bool isStillClosedAfterFall = actualTimeToShoot >= timeToShoot;
    if (!isStillClosedAfterFall) bodyAnimator->SetBool("Open", true);
    actualTimeToShoot -= EnemyDelta();
    const bool isReady = actualTimeToShoot <= 0 && bodyAnimator->IsIn("Opened");
    if (!isReady) return;
    bodyAnimator->SetTrigger("Shoot");
    shootingObject->firearm->InitShoot();
    actualTimeToShoot = timeToShoot;
}

void SpiderActionControl::Collided(const Collision& collision) {
    if (isFalling && collision.other->Object().layer == 0) hasTouchedGround = true;
}

Routine SpiderActionControl::CloseWhenFalling() {
    isFalling = true;
    co_await EndOfFrame();
    bodyAnimator->SetBool("Open", false);
    const Ref<Animator> legs = GetComponentInChildren<Animator>();
    legs->SetBool("Door", true);
    legs->Play("FallStart");
}

void SpiderActionControl::OnChangeIsFrozen(bool isFrozen) {
    if (isFrozen) actualTimeToShoot = timeToShoot * kFrozenBotWait;
    GetComponent<SpiderStateMachine>()->walkingSpeed = isFrozen ? kFrozenBotSpeed : kBotSpeed;
}

void SpiderActionControl::OnChangeIsPoison(bool isPoisoned) {
    if (isPoisoned) actualTimeToShoot = timeToShoot * kPoisonedBotWait;
    GetComponent<SpiderStateMachine>()->walkingSpeed = isPoisoned ? kPoisonedBotSpeed : kBotSpeed;
}
COMPONENT(SpiderActionControl)
