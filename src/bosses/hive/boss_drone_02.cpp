/*
 * Runs a hovering boss that picks its next attack in the pause between two attacks. The fan and
 * the arm volleys are chosen directly, but the ring of shots takes two steps: PrepareForShoot02
 * sets up the eye and starts its animation, and the pause shifts to StateShooting2 once that
 * animation is playing. A shared value tells the other device to begin the same preparation. The
 * eye gun serves both the fan and the ring, so its aiming flags are set anew before each of them.
 */
#include "bosses/pauses.h"
#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "engine/animation/animator.h"
#include "engine/random.h"

// Hovers above a hero. Its eye fires an aimed fan and then a ring of shots; its arms fire series of quick volleys.
class BossDrone02StateMachine : public BossStateMachine2 {
    static constexpr int kStartsArmSeries = 33; // percent
    static constexpr float kArmsTurnBy = 200;   // degrees a second

public:
    float moveSpeed = 3;
    Ref<Firearm> eyeFirearm;
    std::vector<Ref<Firearm>> armsFirearms; // they hang down at rest
    Ref<SoundEventEmitter> shotGreenEventEmitter;
    FIELDS(moveSpeed, eyeFirearm, armsFirearms, shotGreenEventEmitter)
    NEEDS("animator parameters: Shoot_01 Shoot_02", "eyeFirearm.firearmAnimator parameters: Shoot_02",
          "eyeFirearm.firearmAnimator states: Shoot_02")

    bool canLaserRotate = false;

    void Start() override {
        Body()->syncedRandomValues = {0}; // 1 asks for the ring of shots
        AddTwice<StateInactive>(*this);
        Add<StateShooting>(*this, EyeShot(Volleys::AimType::ToPlayer, 3, 23));
        Add<StateShooting2>(*this, EyeShot(Volleys::AimType::RandomDirection, 12, 18));
        Volleys arms = Volleys::Steady(armsFirearms, 4, 0.11f, 20);
        arms.attackEvent = attackEvent;
        Add<StateShooting3>(*this, arms);
        stateInactive = &typeid(StateInactive);
        BossStateMachine2::Start();
        FollowPlayer(moveSpeed);
    }

    void Update() override {
        BossStateMachine2::Update();
        // This runs in every state, so the boss keeps following the hero while it attacks.
        FollowPlayer(moveSpeed);
        // The first pause sets this and nothing in the class clears it, so from then on the arms
        // keep turning to the hero, during attacks too.
        if (!canLaserRotate) return;
        for (const Ref<Firearm>& arm : armsFirearms) ObjectRotationToPlayer(arm->Object(), kArmsTurnBy, false);
    }

    void FollowPlayer(float speed) {
        BossStateMachine2::FollowPlayer(
            speed, {.moveY = true, .yDistance = 20, .wallRaycastDistance = 8, .ceilingRaycastDistance = 10});
    }

    // Prepares the eye for the aimed fan and undoes the flags that PrepareForShoot02 left for the
    // ring of shots. Other changes of state leave the eye as it is.
    void OnStateChange(State* previousState, State* nextState) override {
        BossStateMachine2::OnStateChange(previousState, nextState);
        if (!dynamic_cast<StateInactive*>(previousState) || !dynamic_cast<StateShooting*>(nextState)) return;
        eyeFirearm->isAiming = true;
        eyeFirearm->fullAngle = false;
        animator->SetTrigger("Shoot_01");
    }

private:
    struct StateInactive : RememberingPause<BossDrone02StateMachine> {
        using RememberingPause::RememberingPause;
        bool transition = false;   // the ring of shots has been started in this pause
        // OnEnter does not reset this, because a series runs over several pauses. As it starts at
        // 0, the first attack of the fight comes from the arms.
        int sideShootingCount = 0; // arm attacks come until it is below 0

        void OnEnter(State* previous) override {
            RememberingPause::OnEnter(previous);
            transition = false;
            machine.canLaserRotate = true;
        }
        void Update() override {
            // After the fan the additional time is dropped, so the attack that follows it waits
            // only for UsualLength().
            const float additional = Follows<StateShooting>() ? 0 : float(machine.additionalTimeBetweenAttacks);
            if (machine.canShoot && machine.HasWaited(UsualLength() + additional)) ChooseAttack();
            const bool hasHostChosenRing = !Decides() && machine.SharedValue(0, 2) == 1;
            if (hasHostChosenRing) {
                // The request is taken back before the eye is prepared. If it stayed 1, the
                // triggers would be set again in each frame of this pause.
                machine.damageableObject->syncedRandomValues = {0};
                PrepareForShoot02();
            }
            const bool hasEyeOpened = machine.eyeFirearm->firearmAnimator->IsIn("Shoot_02");
            // The eye stays in this animation state for more than one frame, so transition keeps
            // the shift from being asked for twice in a pause.
            if (hasEyeOpened && !transition) {
                transition = true;
                Shift<StateShooting2>();
            }
        }
        void OnLeave(State*) override { machine.canShoot = true; }

        // An aimed fan is followed by a ring of shots. Between these the arms may fire a series.
        void ChooseAttack() {
            const bool mayStartSeries = sideShootingCount < 0 && Random(0, 100) < kStartsArmSeries;
            // A drawn 2 gives three arm attacks, at 2, 1 and 0. In the pause after the last one no
            // new series can start, so a fan comes next, and only after that can the ring follow.
            if (mayStartSeries && !Follows<StateShooting3>()) sideShootingCount = Random(2, 4);
            const bool isInSeries = sideShootingCount >= 0;
            if (isInSeries) {
                --sideShootingCount;
                machine.Choose<StateShooting3>();
            } else if (Follows<StateShooting>()) {
                machine.ShareValues({1});
                PrepareForShoot02();
            } else {
                machine.Choose<StateShooting>();
            }
        }
        void PrepareForShoot02() {
            Firearm& eye = *machine.eyeFirearm;
            eye.isAiming = false;
            eye.fullAngle = true;
            // Stops ChooseAttack from running again while the eye opens. OnLeave lifts this, or
            // the next pause could not choose anything.
            machine.canShoot = false;
            eye.firearmAnimator->SetTrigger("Shoot_02");
            machine.animator->SetTrigger("Shoot_02");
        }
    };

    Volleys EyeShot(Volleys::AimType aim, int bullets, int speed) const {
        return {.firearms = {eyeFirearm},
                .aimType = aim,
                .minNumBulletsInRow = 1,
                .numberOfBulletsType = Volleys::NumBullets::ConstantBulletNumber,
                .startNumberOfBullets = bullets,
                .angleType = Volleys::BulletsAngleType::GivenAngle,
                .minSpeed = speed,
                .attackEvent = attackEvent,
                .shotSoundEventEmitter = shotGreenEventEmitter};
    }
};
COMPONENT(BossDrone02StateMachine)
