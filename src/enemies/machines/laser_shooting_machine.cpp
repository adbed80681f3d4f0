#include "combat/beams/laser_weapon.h"
#include "combat/damageable_object_enemy.h"
#include "enemies/enemy_time.h"
#include "enemies/machines/shooting_state_machine.h"
#include "enemies/parts/flippable_object.h"
#include "engine/time.h"
#include "hero/platformer_character_2d.h"

namespace {
constexpr int kEliteSpeed = 10, kFrozenEliteSpeed = 2; // of a burning beam
constexpr int kIdleLimit = 40;                         // degrees, up and down, while it sees nobody
constexpr float kFollows = 6, kSweeps = 12;            // units a second of its aim: a running hero is faster
constexpr float kSteep = 20;                           // degrees from straight up or down, where it turns round
}

// Steers a beam after the hero: quickly while that only warns, slowly while it burns. Its gun is a LaserWeapon.
class LaserShootingMachine : public ShootingStateMachine {
public:
    int laserRotationSpeedWhenShooting = 2, laserRotationSpeedWhenWarning = 15;
    FIELDS(laserRotationSpeedWhenShooting, laserRotationSpeedWhenWarning)
    NEEDS("firearm.beamAnimator states: Idle")

    void Start() override {
        ShootingStateMachine::Start();
        shootingState = &AddTwice<StateShooting>(*this);
        laser = firearm->GetComponent<LaserWeapon>();
        if (enemy->isElite) laserRotationSpeedWhenShooting = kEliteSpeed;
        const float pace = EnemyPace();
        laserRotationSpeedWhenShooting = Round(pace * float(laserRotationSpeedWhenShooting));
        laserRotationSpeedWhenWarning = Round(pace * float(laserRotationSpeedWhenWarning));
        laser->beamAnimator->speed = pace;
    }

    void OnKill() override {
        ShootingStateMachine::OnKill();
        if (laser) laser->BreakOff();
    }

    void OnChangeIsFrozen(bool isFrozen) override {
        if (!laser) return; // it was in the ice before it started
        if (enemy->isElite) {
            laserRotationSpeedWhenShooting = isFrozen ? kFrozenEliteSpeed : kEliteSpeed;
            return;
        }
        canShoot = false;
        canAttackTimer = TimeToFire(); // also when it sees him again at once
        animator->SetBool("Shoot", false);
        laser->BreakOff();
        Shift(*notSeeingState);
    }

private:
    // The machine watches a hero whom only its head sees, but doesn't shoot.
    bool SearchPlayer() override {
        const bool isSeen = ShootingStateMachine::SearchPlayer(/*checkCanShoot=*/true, /*overridePlayer=*/true);
        canShoot = isSeen && canShoot && canAttackTimer <= 0;
        return isSeen;
    }

    void NotSeeingRotateToPlayerDirection() override {
        const Vec2 hero = player->playerCenter->Position();
        FlipToPlayer();
        if (isAlwaysFirearmRotatable && !flippedThisFrame)
            FirearmRotation(hero, firearmRotationSpeed, kIdleLimit, kIdleLimit);
        if (isAlwaysLookingAtPlayer) HeadRotation(hero);
    }

    // Turns the beam after a hero in front of the machine; to one behind it, over its head or under its feet.
    void Steer(Vec2& aim, int speed) {
        const Vec2 hero = player->playerCenter->Position();
        if (flippableObject->isFlippedToPlayer()) {
            aim = Aiming::Trail(aim, hero, kFollows * Time::Delta());
            if (isLookingAtPlayer) HeadRotation(hero);
        } else {
            const float rise = player->Position().y < Position().y ? -1 : 1;
            aim += Vec2{-flippableObject->GetDirectionSign(), rise} * (kSweeps * Time::Delta());
        }
        FirearmRotation(aim, speed);
        if (std::abs(std::abs(FirearmTurn().Signed()) - 90) < kSteep) FlipToPlayer();
    }

    struct StateShooting : StateOf<LaserShootingMachine> {
        using StateOf::StateOf;
        bool hasAlreadyShot = false;
        Vec2 actualAimingPosition;

        void OnEnter(State* previousState) override {
            hasAlreadyShot = false;
            machine.ShowNoticing(previousState);
            actualAimingPosition = machine.playerSeenTransform->Position();
        }
        void Update() override {
            LaserWeapon& gun = *machine.laser;
            machine.SetShootingDirection(machine.Barrel());
            if (machine.PlayerInCloseRange()) {
                gun.BreakOff();
                return machine.Shift(*machine.closeAttackState);
            }
            if (!hasAlreadyShot) gun.InitShoot();
            hasAlreadyShot = true;
            if (!gun.shoot) return machine.EndAttack();
            const bool burns = gun.beamAnimator->IsIn("Idle");
            machine.animator->SetBool("Shoot", burns);
            if (machine.rotatableWhileAttacking)
                machine.Steer(actualAimingPosition,
                              burns ? machine.laserRotationSpeedWhenShooting : machine.laserRotationSpeedWhenWarning);
        }
        void OnLeave(State*) override { machine.animator->SetBool("Shoot", false); }
    };

    Ref<LaserWeapon> laser;
};
COMPONENT(LaserShootingMachine)
