// What a shooter does to a hero who has come too near to be shot.
#include "combat/damageable_object_enemy.h"
#include "enemies/enemy_time.h"
#include "enemies/shooters/shooting_object.h"
#include "hero/platformer_character_2d.h"

namespace {
constexpr float kPoisonedWindUp = 1.4f; // times as long
constexpr AnimatorName kAttackClose = "AttackClose", kLoaded = "Loaded";
}

// Winds up and strikes, for as long as somebody is in reach.
class EnemyCloseAttack : public Component, public IOnChangeIsPoison, public IDisableOnFreeze, public IDisableOnStun {
public:
    Ref<ShootingObject> shootingObject;
    Ref<Animator> animator;
    float damage = 10;
    float attackFeedbackModifier = 20; // how fast the hero is thrown back
    float attackTime = 0.5f;           // seconds of winding up
    int closeAttackDistance = 5;
    FIELDS(shootingObject, animator, damage, attackFeedbackModifier, attackTime, closeAttackDistance)
    NEEDS("animator states: AttackClose", "animator parameters: AttackClose")

    void Start() override { modifiedAttackTime = attackTime; }
    void OnChangeIsPoison(bool isPoisoned) override {
        modifiedAttackTime = attackTime * (isPoisoned ? kPoisonedWindUp : 1);
    }
    void Disabled() override { isAttacking = false; } // a strike that was cut short isn't waited for

    void Update() override {
        const Ref<DamageableObjectEnemy> enemy = GetComponent<DamageableObjectEnemy>();
        const Aiming::Hero hero = enemy->isDead ? nullptr : shootingObject->GetPlayerInCloseRange(closeAttackDistance);
        shootingObject->closeAttack = bool(hero); // holds its fire
        if (hero)
            Fight(hero, *enemy);
        else
            isAttacking = false;
    }

private:
    // Called in each frame in which a hero is in reach. It winds up, strikes, and winds up again.
    void Fight(const Aiming::Hero& hero, const DamageableObjectEnemy& enemy) {
        if (!isAttacking) actualToAttackTime += EnemyDelta();
        const bool isBlowLanding = animator->IsIn(kAttackClose) && animator->StateTime() > Aiming::kBlowLands;
        if (actualToAttackTime >= modifiedAttackTime)
            BeginStrike();
        else if (!alreadyAttacked && isBlowLanding)
            Strike(hero, enemy);
        shootingObject->timeToFireNow = shootingObject->timeToFire; // it shoots only after a full wait
    }

    void BeginStrike() {
        animator->SetTrigger(kAttackClose);
        alreadyAttacked = false;
        isAttacking = true;
        actualToAttackTime = 0;
    }

    void Strike(const Aiming::Hero& hero, const DamageableObjectEnemy& enemy) {
        alreadyAttacked = true;
        isAttacking = false;
        Aiming::Strike(hero, enemy, damage, attackFeedbackModifier);
    }

    float modifiedAttackTime = 0.5f, actualToAttackTime = 0;
    bool alreadyAttacked = false, isAttacking = false;
};
COMPONENT(EnemyCloseAttack)

// Switches something that hurts on and off, for as long as its target is seen and in reach.
class CloseRangeWeapon : public Component {
public:
    Ref<Collider> damageCollider2D;
    Ref<SceneObject> coliderInUsage; // what is seen of it
    Ref<Animator> animator;          // optional: shows that it is about to go off
    Ref<ShootingObject> shootingObject;
    int closeAttackDistance = 0;
    float closeAttackTime = 1, betweenAttacksPause = 0.5f; // seconds
    bool canCloseAttack = true;                            // false begins with the pause
    FIELDS(damageCollider2D, coliderInUsage, animator, shootingObject, closeAttackDistance, canCloseAttack,
           closeAttackTime, betweenAttacksPause)
    NEEDS("animator parameters: Loaded")

    void Start() override { shootingObject->canShoot = false; }

    void Update() override {
        // A frozen or stunned shooter still believes that it sees.
        const bool sees = shootingObject->SeePlayer() && shootingObject->IsEnabled();
        const bool isNear = sees && DistanceToTarget() <= float(closeAttackDistance);
        // It waits for a hero to come near, or for the end of a pause. This is set in every state, so that an attack
        // that the hero has fled from goes on as soon as he is back.
        const bool isLoaded = sees && (isNear ? !canCloseAttack : canCloseAttack);
        if (animator) animator->SetBool(kLoaded, isLoaded);
        if (!sees) return CloseAttack(false);
        shootingObject->canShoot = !isNear;
        CloseAttack(isNear && canCloseAttack);
        if (!isNear) return;
        time += EnemyDelta();
        const bool isOver = time >= (canCloseAttack ? closeAttackTime : betweenAttacksPause);
        if (!isOver) return;
        canCloseAttack = !canCloseAttack; // an attack and a pause take turns
        time = 0;
    }

    void CloseAttack(bool active) {
        damageCollider2D->SetEnabled(active);
        coliderInUsage->SetActive(active);
    }

private:
    float DistanceToTarget() const {
        return (shootingObject->Target()->playerCenter->Position() - Position()).Length();
    }

    float time = 0; // of this attack, or this pause
};
COMPONENT(CloseRangeWeapon)
