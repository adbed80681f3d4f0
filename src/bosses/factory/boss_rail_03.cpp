/*
 * Runs one of a pair of rail bosses, which fires stars from a ring of cannons while its flames
 * spin. Start builds two sets of shot rules from a common base, and the pause chooses between
 * them. Both the choice of attack and the way of moving hang on isDoubleBoss: once it is false,
 * Update hands the carriage from followPath to moveToPoint, and the pause can turn to the spiral.
 */
#include "bosses/move_to_point.h"
#include "bosses/paired_boss.h"
#include "combat/firearm.h"
#include "enemies/paths/follow_path.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/time.h"

// One of two carriages with a ring of cannons and spinning flames. Each keeps to its own round and fires stars of
// shots. The one that is left alone roams all the rails and fires without a pause.
class BossRail03StateMachine : public PairedBoss {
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
        PairedBoss::Created();
        moveToPoint = GetComponent<MoveToPoint>();
        followPath = GetComponent<FollowPath>();
    }

    void Start() override {
        Volleys star{.firearms = mainCannonFirearms,
                     .aimType = Volleys::AimType::InFrontOfSelf,
                     .secondFirePoints = mainCannonSecondFirePoints,
                     .minSpeed = 20,
                     .shotSoundEventEmitter = shotEventEmitter};
        // The copy is taken while star holds only what both attacks share. Settings made on star
        // before this line reach the spiral too; those made after it do not.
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

        AddTwice<StateInactive>(*this);
        Add<StateShooting2>(*this, spiral);
        Add<StateShooting>(*this, star);
        stateInactive = &typeid(StateInactive);
        PairedBoss::Start();
    }

    void Update() override {
        PairedBoss::Update();
        // A speed of 90 turns the flames by 1.8 degrees in a frame of 0.02 seconds. The default of
        // 0 leaves them still.
        flamesTurret->SetLocalRotation(
            Rotation(flamesTurret->LocalRotation().Degrees() + turretRotationSpeed * Time::Delta()));
        CheckIfSecondBossIsActive();
        // An enabled followPath also marks that the handover is still to come. Once it is switched
        // off below, later frames return here, so moveToPoint is enabled just once.
        if (isDoubleBoss || !followPath->IsEnabled()) return;
        followPath->SetEnabled(false);
        moveToPoint->SetEnabled(true);
    }

private:
    struct StateInactive : StateOf<BossRail03StateMachine> {
        using StateOf::StateOf;

        void Update() override {
            // The spiral checks neither canShoot nor the time waited, which is why it follows
            // without a pause. If Decides() is false, a lone boss falls through to the star and
            // its usual wait: 2 seconds at a Calm() of 0.5 become 1.
            if (!machine.isDoubleBoss && Decides())
                machine.Choose<StateShooting2>();
            else if (machine.canShoot && machine.HasWaited(machine.timeBetweenShoots * machine.Calm()))
                machine.Choose<StateShooting>();
        }
    };
};
COMPONENT(BossRail03StateMachine)
