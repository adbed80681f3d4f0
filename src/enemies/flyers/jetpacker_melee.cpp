#include "combat/gameplay_tools.h"
#include "common/current.h"
#include "enemies/enemy_time.h"
#include "enemies/flying_object.h"
#include "enemies/parts/flippable_object.h"
#include "enemies/shooters/shooting_object.h"
#include "engine/animation/animator.h"
#include "hero/platformer_character_2d.h"
#include "world/world.h"

// A flyer with a flame thrower. The flame turns slowly, and goes out when the hero gets behind it.
class JetpackerMelee : public Component, public IOnDamage, public IDisableOnFreeze, public IDisableOnStun {
public:
    Ref<Animator> animator;
    Ref<SceneObject> head, arm;
    Ref<SceneObject> flameThrower; // on the arm, so it is mirrored with it; it does the hurting
    int attackDistance = 6;
    float attackTime = 2; // seconds that the flame still burns at least
    FIELDS(animator, head, arm, flameThrower, attackDistance, attackTime)
    NEEDS("animator states: ShootWarning Shoot", "animator parameters: Shoot")

    void Start() override {
        flyingObject = GetComponent<FlyingObject>();
        player = OrFirstHero(nullptr); // it has seen nobody yet
    }

    void OnDamage() override { attackTime -= kShortenedByHit; }
    void Disabled() override { EndAttack(); }

    void Update() override {
        const bool warns = animator->IsIn("ShootWarning"), burns = animator->IsIn("Shoot");
        const bool isAttacking = warns || burns;
        if (!isAttacking && flyingObject->player) player = flyingObject->player;
        FaceHero();
        if (burns)
            Burn();
        else if (warns)
            Ignite();
        else
            AttackWhenReady();
    }

private:
    static constexpr float kPause = 0.3f, kLaterAttackTime = 1, kShortenedByHit = 0.1f; // seconds
    static constexpr float kIgnition = 0.8f;                                            // the part of the warning
    static constexpr float kTurn = 300, kBurningTurn = 60;                              // degrees a second
    static constexpr int kBacksOffWithin = 10;                                          // units
    static constexpr Vec2 kBackingPace{0.12f, 0.02f};

    bool IsWithin(int range) const { return GameplayTools::CheckPlayerInRange(Object(), range, player); }
    // The jetpacker looks and aims from his shoulder: near a hero the nozzle may be past him, or in the ground.
    bool IsLineClear() const {
        return !CommonTools::RaycastFromTo(arm->Position(), player->playerCenter->Position(), kWalls);
    }

    // A hero who has got behind it is out of the flame's reach.
    void FaceHero() {
        if (!flyingObject->flippableObject->isFlippedToPlayer()) PutOut();
        flyingObject->flippableObject->FlipToPlayer(player);
        ShootingObject::HeadRotation(head, player->playerCenter);
        FireArmRotation();
    }

    void AttackWhenReady() {
        timeToAttack -= EnemyDelta();
        const bool mayAttack = timeToAttack < 0 && World::FindInstance()->CanEnemiesAttack();
        if (mayAttack && IsWithin(attackDistance * 3 / 2) && IsLineClear()) Attack();
    }

    // A warning that was called off must not light a flame that nothing would put out.
    void Ignite() {
        const bool isCalledOff = !animator->GetBool("Shoot");
        if (!isCalledOff && animator->StateTime() > kIgnition) flameThrower->SetActive(true);
    }

    void Burn() {
        attackTime -= EnemyDelta();
        if (attackTime < 0 && !IsWithin(attackDistance)) EndAttack();
        if (IsWithin(kBacksOffWithin)) flyingObject->StepBack(*player, kBackingPace);
    }

    void FireArmRotation() {
        const Rotation wanted = Aiming::TurnAlong(player->playerCenter->Position() - arm->Position(),
                                                  flyingObject->flippableObject->facingRight);
        const float step = (flameThrower->IsActive() ? kBurningTurn : kTurn) * Time::Delta();
        Aiming::SetTurn(*arm, Object(), Aiming::TurnOf(*arm, Object()).Toward(wanted, step));
    }

    void Attack() {
        timeToAttack = kPause;
        animator->SetBool("Shoot", true);
    }

    void PutOut() {
        animator->SetBool("Shoot", false);
        flameThrower->SetActive(false);
    }

    void EndAttack() {
        attackTime = kLaterAttackTime;
        PutOut();
    }

    Ref<FlyingObject> flyingObject;
    Aiming::Hero player;
    float timeToAttack = 0;
};
COMPONENT(JetpackerMelee)
