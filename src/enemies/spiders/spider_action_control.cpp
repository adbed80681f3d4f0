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
    if (isFalling) Fall();
    if (isFalling) return; // its fall isn't over yet
    if (shootingObject->SeePlayer())
        Attack();
    else
        bodyAnimator->SetBool("Open", false);
}

// Called in each frame in which the bot falls from its hatch or gets up from that. After that it walks on.
void SpiderActionControl::Fall() {
    Animator& legs = *spiderStateMachine->animator;
    const bool isLanding = hasTouchedGround && legs.IsIn("Fall"); // a low ceiling lets it touch the ground before that
    if (isLanding) {
        hasTouchedGround = false;
        legs.SetTrigger("Land");
        Effects::Show(landParticles, Position());
    }
    const bool hasFallBegun = legs.GetBool("Door"); // CloseWhenFalling sets that
    const bool isOver = hasFallBegun && legs.IsIn("Move");
    if (!isOver) return;
    isFalling = false;
    StartLastingRoutine(WalkOn());
    actualTimeToShoot = timeToShoot + afterLandingShootDelay;
}

// The machine's Start puts the bot half into the ground and its first Update lifts it out: no picture may come between.
Routine SpiderActionControl::WalkOn() {
    co_await EndOfFrame();
    spiderStateMachine->SetEnabled(true);
}

// The bot opens its body and fires whenever `actualTimeToShoot` is over. A fall, frost and poison make that longer than
// `timeToShoot`, and the bot doesn't open before the surplus has passed.
void SpiderActionControl::Attack() {
    const bool isSurplusOver = actualTimeToShoot < timeToShoot;
    if (isSurplusOver) bodyAnimator->SetBool("Open", true);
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

// Lets a bot that has just been made fall from its hatch, with its body closed. "Door" tells its legs of the hatch.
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
