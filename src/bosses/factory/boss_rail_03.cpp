#include "bosses/boss_state_machine_2.h"
#include "bosses/move_to_point.h"
#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "enemies/paths/follow_path.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/time.h"
#include "ui/health_bar.h"

// One of two carriages with a ring of cannons and spinning flames. Each keeps to its own round and fires stars of
// shots. The one that is left alone roams all the rails and fires without a pause.
class BossRail03StateMachine : public BossStateMachine2 {
public:
    Ref<SceneObject> flamesTurret;
    float turretRotationSpeed = 0;                // degrees a second
    std::vector<Ref<Firearm>> mainCannonFirearms; // six or more, in their order round the ring
    std::vector<Ref<SceneObject>> mainCannonSecondFirePoints;
    float timeBetweenShoots = 0; // seconds, while it is calm
    Ref<SoundEventEmitter> shotEventEmitter;
    FIELDS(flamesTurret, turretRotationSpeed, mainCannonFirearms, mainCannonSecondFirePoints, timeBetweenShoots,
           shotEventEmitter)

    Ref<MoveToPoint> moveToPoint;
    Ref<FollowPath> followPath;

    void Created() override {
        isDoubleBoss = true;
        moveToPoint = GetComponent<MoveToPoint>();
        followPath = GetComponent<FollowPath>();
    }

    void Start() override {
        Volleys star{.firearms = mainCannonFirearms,
                     .aimType = Volleys::AimType::InFrontOfSelf,
                     .secondFirePoints = mainCannonSecondFirePoints,
                     .minSpeed = 20,
                     .shotSoundEventEmitter = shotEventEmitter};
        Volleys spiral = star;
        spiral.shootingType = Volleys::ShootingType::SingleFirearmSequence;
        spiral.randomFirstInSequence = true;
        spiral.minNumBulletsInRow = 12;
        spiral.timeBetweenShootsType = Volleys::TimeBetweenShootsType::ConstantTime;
        spiral.constantTimeBetweenShootingRounds = 0.2f;
        star.shootingType = Volleys::ShootingType::ChoosenNthFirearms;
        star.numberOfActiveFirearmsInSerie = 6;
        star.numberOfBulletsType = Volleys::NumBullets::ConstantBulletNumber;
        star.minNumBulletsInRow = 1;

        AddState(Add<StateInactive>(*this));
        Add<StateShooting2>(*this, spiral);
        Add<StateShooting>(*this, star);
        stateInactive = &typeid(StateInactive);
        BossStateMachine2::Start();
    }

    void Update() override {
        BossStateMachine2::Update();
        flamesTurret->SetLocalRotation(
            Rotation(flamesTurret->LocalRotation().Degrees() + turretRotationSpeed * Time::Delta()));
        CheckIfSecondBossIsActive();
        if (isDoubleBoss || !followPath->IsEnabled()) return;
        followPath->SetEnabled(false);
        moveToPoint->SetEnabled(true);
    }

    void CheckIfSecondBossIsActive() {
        if (!secondBoss || secondBoss->isDead) isDoubleBoss = false;
    }

    // When both are dying at once, only the one that falls apart last ends the fight.
    void OnDestroyCustom() override {
        CheckIfSecondBossIsActive();
        hasFallenApart = true;
        if (secondBoss && !secondBoss->GetComponentInParent<BossRail03StateMachine>(true)->hasFallenApart) return;
        BossStateMachine2::OnDestroyCustom();
    }

    void Destroyed() override {
        if (damageableObject && damageableObject->healthBar) damageableObject->healthBar->isInUse = false;
        BossStateMachine2::Destroyed();
    }

private:
    struct StateInactive : StateOf<BossRail03StateMachine> {
        using StateOf::StateOf;

        void Update() override {
            if (!machine.isDoubleBoss && Decides())
                machine.Choose<StateShooting2>();
            else if (machine.canShoot && machine.HasWaited(machine.timeBetweenShoots * machine.Calm()))
                machine.Choose<StateShooting>();
        }
    };

    bool hasFallenApart = false;
};
COMPONENT(BossRail03StateMachine)
