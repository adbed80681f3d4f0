#include "bosses/main_boss_state_machine.h"
#include "bosses/pauses.h"
#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "enemies/enemy_time.h"
#include "engine/animation/animator.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/random.h"

// Stands still and goes through three phases: two cannons fire in turn; its door opens on a spinning cannon; it
// crouches and sends up two rockets, which come down again. The animators of door and body say which phase it is.
class W02BossMain02 : public MainBossStateMachine {
    static constexpr int kCannonAttacks = 5, kSpinningAttacks = 10, kRockets = 2;       // in one phase
    static constexpr float kPhasePause = 1, kStandsUpAfter = 3.4f;                      // seconds
    static constexpr float kCannonInterval = 1.3f, kSpinningInterval = 0.3f;            // seconds, while it is calm
    static constexpr float kCannonHaste = 0.4f, kSpinningHaste = 0.07f;                 // seconds less at a danger of 1
    static constexpr float kSlowTurnSpeed = 150, kFastTurnSpeed = 300, kRestSpeed = 80; // degrees a second

public:
    std::vector<Ref<Firearm>> cannonsFirearms; // two that hang down at rest; the first is below a mirrored object
    std::vector<Ref<Firearm>> rotatingCannonFirearms;
    std::vector<Ref<SceneObject>> rotatingCannonSecondFirepoints; // one behind each muzzle
    Ref<Firearm> rocketFirearm;
    Ref<SceneObject> rocketSecondFirepoint;                       // behind its muzzle
    float rocketFallingTime = 1.5f;                               // seconds between two falling rockets
    Ref<SceneObject> rotationTransformPivot;                      // its parent has the door's animator
    float rotatingCannonRotationSpeed = 10;                       // degrees a second
    std::vector<Ref<Firearm>> fallingRocketsFirearms;             // two, above the arena
    std::vector<Ref<SceneObject>> fallingRocketsSecondFirepoints; // one in front of each
    Ref<SoundEventEmitter> shotCannonEventEmitter, shotBombEventEmitter, shotRotatingEventEmitter;
    FIELDS(cannonsFirearms, rotatingCannonFirearms, rotatingCannonSecondFirepoints, rocketFirearm,
           rocketSecondFirepoint, rocketFallingTime, rotationTransformPivot, rotatingCannonRotationSpeed,
           fallingRocketsFirearms, fallingRocketsSecondFirepoints, shotCannonEventEmitter, shotBombEventEmitter,
           shotRotatingEventEmitter)
    NEEDS("animator parameters: Low Dead", "door states: Opened", "door parameters: Open",
          "fallingRocketsFirearms parameters: InitShoot")

    void Start() override {
        rotatingCannonDoorAnimator = rotationTransformPivot->Parent()->GetComponent<Animator>();
        AddTwice<StateInactive>(*this);
        stateShooting = &Add<StateShooting>(*this, Volleys::Steady(cannonsFirearms, 2, kCannonInterval, 24));
        stateShooting->shootingType = Volleys::ShootingType::SingleFirearmSequence;
        stateShooting->shotSoundEventEmitter = shotCannonEventEmitter;

        stateShooting2 = &Add<StateShooting2>(*this, Volleys::Steady(rotatingCannonFirearms, 1, kSpinningInterval, 16));
        stateShooting2->aimType = Volleys::AimType::InFrontOfSelf;
        stateShooting2->secondFirePoints = rotatingCannonSecondFirepoints;
        stateShooting2->shotSoundEventEmitter = shotRotatingEventEmitter;

        stateShooting3 = &Add<StateShooting3>(*this, Volleys::Steady({rocketFirearm}, 1, 1, 20));
        stateShooting3->aimType = Volleys::AimType::InFrontOfSelf;
        stateShooting3->secondFirePoints = {rocketSecondFirepoint};
        stateShooting3->shotSoundEventEmitter = shotBombEventEmitter;

        MainBossStateMachine::Start();
        stateInactive = &typeid(StateInactive);
    }

    void Update() override {
        MainBossStateMachine::Update();
        const bool isBetweenAttacks = dynamic_cast<StateInactive*>(CurrentState());
        if (isBetweenAttacks) HastenAttacks();
        if (IsOpened()) SpinCannon();
        AimCannons();
        if (rocketsIntheAir) DropRockets();
    }

    void OnKill() override {
        MainBossStateMachine::OnKill();
        animator->SetTrigger("Dead");
    }

private:
    // Each device counts the attacks and changes the phase by itself.
    struct StateInactive : RememberingPause<W02BossMain02> {
        using RememberingPause::RememberingPause;
        int shootingSeriesTimes = 1; // attacks left in this phase

        void OnEnter(State* previous) override {
            RememberingPause::OnEnter(previous);
            if (Follows<StateShootingTemplate>()) --shootingSeriesTimes;
        }
        void Update() override {
            const bool isOpened = machine.IsOpened(), isLow = machine.IsLow();
            if (machine.rocketsIntheAir || (isOpened && isLow)) return;
            const bool isPhaseOver = shootingSeriesTimes < 1;
            if (isLow && isPhaseOver)
                AwaitRockets();
            else if (isLow)
                Attack<StateShooting3>();
            else if (isOpened && isPhaseOver)
                Crouch();
            else if (isOpened)
                Attack<StateShooting2>();
            else if (isPhaseOver)
                OpenDoor();
            else
                Attack<StateShooting>();
        }

        // Only the first attack of a phase waits.
        template <class S> void Attack() {
            const bool isReady = Follows<S>() ? Decides() : machine.HasWaited(kPhasePause);
            if (isReady) machine.Choose<S>();
        }
        void OpenDoor() {
            shootingSeriesTimes = kSpinningAttacks;
            machine.rotatingCannonDoorAnimator->SetBool("Open", true);
        }
        void Crouch() {
            shootingSeriesTimes = kRockets;
            machine.numberOfRockets = kRockets;
            if (Decides()) machine.ShareValues({Random(0, 2)});
            machine.rotatingCannonDoorAnimator->SetBool("Open", false);
            machine.animator->SetBool("Low", true);
        }
        void AwaitRockets() {
            machine.rocketsIntheAir = true;
            shootingSeriesTimes = kCannonAttacks;
        }
    };

    bool IsOpened() const { return rotatingCannonDoorAnimator->IsIn("Opened"); }
    bool IsLow() const { return animator->GetBool("Low"); }

    // The angrier he is, the sooner one shot follows the other.
    void HastenAttacks() const {
        stateShooting->constantTimeBetweenShootingRounds = kCannonInterval - kCannonHaste * GetDangerFactor();
        stateShooting2->constantTimeBetweenShootingRounds = kSpinningInterval - kSpinningHaste * GetDangerFactor();
    }

    void SpinCannon() const {
        const float angle = rotationTransformPivot->LocalRotation().Degrees();
        rotationTransformPivot->SetLocalRotation(Rotation(angle + rotatingCannonRotationSpeed * EnemyDelta()));
    }

    void AimCannons() const {
        if (IsOpened() || IsLow()) {
            for (const Ref<Firearm>& cannon : cannonsFirearms)
                RotateFirearm(cannon->Object(), Rotation(0), kRestSpeed * Pace());
            return;
        }
        FirearmRotation(cannonsFirearms.at(0)->Object(), kSlowTurnSpeed, false);
        FirearmRotation(cannonsFirearms.at(1)->Object(), kFastTurnSpeed, true);
    }

    void FirearmRotation(SceneObject& pivot, float rotationSpeed, bool leftside) const {
        ObjectRotationToPlayer(pivot, rotationSpeed * Pace(), !leftside);
    }

    // Lets the rockets fall one by one. After the last one he stands up.
    void DropRockets() {
        if (numberOfRockets == 0) {
            if (!goingToStandUp) StartRoutine(StandUpAfterRocketsBlow());
            return;
        }
        actualRocketFallingTime -= EnemyDelta();
        if (actualRocketFallingTime < 0) DropRocket();
    }

    // The host has drawn the side of the first rocket. From there both devices change sides by themselves.
    void DropRocket() {
        actualRocketFallingTime = rocketFallingTime;
        const int iToShootFallingRocketFirearm = SharedValue(0, 2);
        Firearm& launcher = *fallingRocketsFirearms.at(size_t(iToShootFallingRocketFirearm));
        const Vec3 below = fallingRocketsSecondFirepoints.at(size_t(iToShootFallingRocketFirearm))->Position();
        launcher.shootingDirection = Vec2(below - launcher.Position()).Unit();
        launcher.InitShoot();
        launcher.firearmAnimator->speed = Pace(); // it marks the floor for as long as the rocket falls
        damageableObject->syncedRandomValues = {1 - iToShootFallingRocketFirearm};
        goingToStandUp = false;
        --numberOfRockets;
    }

    Routine StandUpAfterRocketsBlow() {
        goingToStandUp = true;
        co_await Seconds(kStandsUpAfter);
        rocketsIntheAir = false;
        animator->SetBool("Low", false);
    }

    Ref<Animator> rotatingCannonDoorAnimator;
    StateShootingTemplate *stateShooting = nullptr, *stateShooting2 = nullptr, *stateShooting3 = nullptr;
    bool rocketsIntheAir = false, goingToStandUp = false;
    int numberOfRockets = 0;           // that have yet to fall
    float actualRocketFallingTime = 0; // seconds until the next one does
};
COMPONENT(W02BossMain02)
