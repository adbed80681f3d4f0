// Small components that steer the ShootingObject of a skeleton.
#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "core/run/session_data.h"
#include "enemies/machines/shooting_state_machine.h"
#include "enemies/parts/explode_on_player_contact.h"
#include "enemies/parts/flippable_object.h"
#include "enemies/shooters/random_direction_shooter.h"
#include "enemies/shooters/shooting_object.h"
#include "engine/animation/animator.h"
#include "engine/physics/collider.h"
#include "engine/random.h"
#include "engine/time.h"
#include "hazards/check_player_trigger.h"
#include "hero/platformer_character_2d.h"
#include "world/world.h"

// One time in three the skeleton begins as a heap of bones, which rises when a hero comes near.
class SkeletonShow : public Component {
public:
    Ref<Animator> animator;        // the heap is the state StartIdle or "StartIdle 0"
    bool disabledBehaviour = true; // the heap neither shoots nor can be hit
    FIELDS(animator, disabledBehaviour)
    NEEDS("animator states: StartIdle", "animator parameters: Show ShowType ShowStart")

    void Start() override {
        const bool isHeap = Random(0, 3) == 2;
        animator->SetBool("Show", isHeap);
        if (!isHeap) return;
        animator->SetInt("ShowType", Random(1, 3));
        SetAwake(false);
    }

    void Update() override {
        if (!animator->IsIn("StartIdle") && !(animator->HasState(kOtherHeap) && animator->IsIn(kOtherHeap))) return;
        const Aiming::Hero hero = SessionData::FindInstance()->GetClosestPlayer(Object());
        if (!hero || (hero->Position() - Position()).Length() >= kRisesWithin) return;
        animator->SetTrigger("ShowStart");
        SetAwake(true);
    }

private:
    static constexpr float kRisesWithin = 50; // units
    static constexpr AnimatorName kOtherHeap = "StartIdle 0";

    void SetAwake(bool isAwake) {
        if (!disabledBehaviour) return;
        const Ref<Component> parts[] = {GetComponent<ShootingObject>(), GetComponent<ShootingStateMachine>(),
                                        GetComponent<Collider>(), GetComponent<RandomDirectionShooter>()};
        for (const Ref<Component>& part : parts)
            if (part) part->SetEnabled(isAwake);
    }
};
COMPONENT(SkeletonShow)

// Stands behind its shield, rams whoever comes close, and lowers its guard only to shoot.
class SkeletonShield : public Component, public IOnDamage, public IDisableOnFreeze, public IDisableOnStun {
public:
    Ref<Animator> animator;
    Ref<SceneObject> shield; // its collider is switched on in the state Idle; other states may switch it off
    Ref<ShootingObject> shootingObject;
    Ref<CheckPlayerTrigger> checkPlayerTrigger; // where it rams
    int attackDamage = 10;
    FIELDS(animator, shield, shootingObject, checkPlayerTrigger, attackDamage)
    NEEDS("animator states: Idle", "animator parameters: AttackClose")

    void Update() override {
        if (!animator->IsIn("Idle")) return;
        shieldedTime += Time::Delta();
        shield->GetComponent<Collider>()->SetEnabled(true);
        shootingObject->canShoot = shootingObject->firearm->shoot = false;
        if (!hasStartedAttack) RamWhoIsClose();
        if (shieldedTime > kGuardTime && SeesHeroInFront()) {
            shootingObject->canShoot = true;
            shootingObject->firearm->timeToFire = 0;
        }
    }

    // A hit is answered as soon as the skeleton sees the hero.
    void OnDamage() override {
        shieldedTime = kGuardTime;
        shootingObject->canShoot = false;
    }

    // An attack that was cut short isn't waited for.
    void Disabled() override {
        StopRoutines();
        hasStartedAttack = false;
    }

private:
    static constexpr float kGuardTime = 2, kRamLands = 0.15f; // seconds
    static constexpr float kRamSpeed = 50, kRamShake = 1.5f;

    Aiming::Hero HeroInReach() const {
        return checkPlayerTrigger ? checkPlayerTrigger->playerInsidePlatformerCharacter2D : nullptr;
    }

    void RamWhoIsClose() {
        const Aiming::Hero hero = HeroInReach();
        if (!hero || hero->isDead || !World::FindInstance()->CanEnemiesAttack()) return;
        animator->SetTrigger("AttackClose");
        StartRoutine(DealDamageAfter(kRamLands));
        hasStartedAttack = true;
    }

    // The skeleton is slow to turn, and throws nothing over its back.
    bool SeesHeroInFront() const {
        const bool seesHero = shootingObject->SeePlayer() && shootingObject->IsAnyPlayerInDistance();
        return seesHero && shootingObject->GetComponent<FlippableObject>()->isFlippedToPlayer();
    }

    Routine DealDamageAfter(float time) {
        co_await Seconds(time);
        if (const Aiming::Hero hero = HeroInReach()) {
            const Vec2 push{(hero->Position() - Position()).Unit().x * kRamSpeed, 0};
            const DamageSource kind = GetComponent<DamageableObjectEnemy>()->damageInfo.source;
            hero->DamagePlayer(attackDamage, push, {.source = kind}, kRamShake, false, false);
        }
        hasStartedAttack = false;
    }

    bool hasStartedAttack = false;
    float shieldedTime = 0; // seconds, never reset
};
COMPONENT(SkeletonShield)

// This skeleton's explosion is armed only while it sees a hero, or once it has begun to swell.
class PukingSkeleton : public Component, public IDisableOnFreeze, public IDisableOnStun {
public:
    NEEDS("states: Warning")

    void Start() override {
        shootingObject = GetComponent<ShootingObject>();
        explodeOnPlayerContact = GetComponent<ExplodeOnPlayerContact>();
    }

    void Update() override {
        ExplodeOnPlayerContact& bomb = *explodeOnPlayerContact;
        bomb.SetEnabled(shootingObject->SeePlayer() || bomb.GoingToBlow || (bomb.anim && bomb.anim->IsIn("Warning")));
    }

private:
    Ref<ShootingObject> shootingObject;
    Ref<ExplodeOnPlayerContact> explodeOnPlayerContact;
};
COMPONENT(PukingSkeleton)
