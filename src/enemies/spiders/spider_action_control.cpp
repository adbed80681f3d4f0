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

// The ShootingObject beside it only looks and aims, and must not fire: that is done here, when the bot's body is open.
void SpiderActionControl::Start() {
    shootingObject = GetComponent<ShootingObject>();
    spiderStateMachine = GetComponent<SpiderStateMachine>();
    shootingObject->canShoot = false;
    spiderStateMachine->isBlockedByDamage = false;
    Effects::Prepare(landParticles);
}

// The bot first falls out of its hatch. From then on it opens its body to fire at a hero whom it sees.
void SpiderActionControl::Update() {
    const DamageableObjectEnemy& enemy = *GetComponent<DamageableObjectEnemy>();
    BecomeEliteOnce(enemy);
    if (enemy.isDead) return;
    if (isFalling) Fall();
    const bool isStillFalling = isFalling; // Fall ends it
    if (isStillFalling) return;
    if (shootingObject->SeePlayer())
        Attack();
    else
        bodyAnimator->SetBool("Open", false);
}

// An elite fires faster. Start would be too early for this: the damage model rolls for an elite in its own.
void SpiderActionControl::BecomeEliteOnce(const DamageableObjectEnemy& enemy) {
    if (isEliteInitialized) return;
    isEliteInitialized = true;
    if (enemy.isElite) timeToShoot *= shootingObject->eliteTimeToFireFactor;
}

// Called in each frame from the moment in which the bot leaves its hatch until it has got up again.
void SpiderActionControl::Fall() {
    Animator& legs = *spiderStateMachine->animator;
    const bool canLand = legs.IsIn("Fall"); // it may touch the ground before that
    if (hasTouchedGround && canLand) Land(legs);
    // Its legs show "Move" after the landing, but also until CloseWhenFalling has begun the fall with "Door".
    const bool hasGotUp = legs.IsIn("Move") && legs.GetBool("Door");
    if (hasGotUp) EndFall();
}

void SpiderActionControl::Land(Animator& legs) {
    hasTouchedGround = false;
    legs.SetTrigger("Land");
    Effects::Show(landParticles, Position());
}

// The bot walks on, and fires a little later than usual.
void SpiderActionControl::EndFall() {
    isFalling = false;
    StartLastingRoutine(WalkOn());
    actualTimeToShoot = timeToShoot + afterLandingShootDelay;
}

// The machine's Start puts the bot half into the ground and its first Update lifts it out: no picture may come between.
Routine SpiderActionControl::WalkOn() {
    co_await EndOfFrame();
    spiderStateMachine->SetEnabled(true);
}

// Called in each frame in which the bot sees a hero. It opens its body, and fires whenever the countdown is over.
void SpiderActionControl::Attack() {
    // A fall, frost or poison makes the countdown longer. Its body stays closed until the usual time is left.
    const bool isHeldBack = actualTimeToShoot >= timeToShoot;
    if (!isHeldBack) bodyAnimator->SetBool("Open", true);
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

// Lets a bot fall that a hatch has just made, with its body closed. Fall goes on from here.
Routine SpiderActionControl::CloseWhenFalling() {
    GetComponent<SpiderStateMachine>()->SetEnabled(false); // until it has got up: see WalkOn
    isFalling = true;
    co_await EndOfFrame();
    bodyAnimator->SetBool("Open", false);
    const Ref<Animator> legs = GetComponentInChildren<Animator>();
    legs->SetBool("Door", true); // it comes out of a hatch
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
