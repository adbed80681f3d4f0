/*
 * Runs a rail boss that moves between a pause and attacks with a minigun, rockets or beams. Start
 * finds the guns below the two turrets before it adds the states. In each frame the base update
 * comes first, and then both turrets turn toward where the hero was a moment ago. The pause picks
 * the next attack from its count, and the beam attack changes the main turret's speed, which
 * Update reads in every frame.
 */
#include "bosses/factory/minigun_burst.h"
#include "bosses/mini_boss.h"
#include "combat/firearm.h"
#include "common/position_history.h"
#include "enemies/shooters/railgun.h"
#include "engine/animation/animator.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/random.h"
#include "engine/time.h"

// A carriage with two turrets. After a few bursts of the minigun it fires beams or rockets, by chance. Only after
// rockets does it return to the minigun.
class BossRail02StateMachine : public BossStateMachine {
    static constexpr float kAimsLate = 0.25f;  // seconds
    static constexpr float kSlowedByBeams = 4; // divides the main turret's speed

public:
    Ref<SceneObject> mainTurret, minigunTurret;                           // both point left at rest
    float mainTurretRotationSpeed = 40, minigunTurretRotationSpeed = 100; // degrees a second
    std::vector<Ref<Animator>> rocketCannonsAnimators;                    // one for each gun on the main turret
    Ref<Animator> minigunAnimator;
    Ref<SoundEventEmitter> rocketEventEmitter;
    std::vector<Ref<Railgun>> railGuns;
    FIELDS(mainTurret, mainTurretRotationSpeed, rocketCannonsAnimators, minigunTurret, minigunTurretRotationSpeed,
           minigunAnimator, rocketEventEmitter, railGuns)
    NEEDS("rocketCannonsAnimators parameters: Shoot", "minigunAnimator parameters: Shoot SpinUp")

    Ref<Firearm> minigunFirearm;
    std::vector<Ref<Firearm>> rocketsFirearm;

    void Start() override {
        // The guns must be found before the states are added: StateShooting's constructor copies
        // minigunFirearm, and a later assignment would not reach that copy.
        minigunFirearm = minigunTurret->GetComponentInChildren<Firearm>();
        rocketsFirearm = mainTurret->GetComponentsInChildren<Firearm>();
        // The pause has to be added first, because MinigunBurst ends by shifting to state 0.
        AddTwice<StateInactive>(*this);
        AddTwice<StateShooting>(*this);
        AddTwice<StateShooting2>(*this);
        AddTwice<StateShooting3>(*this);
        BossStateMachine::Start();
    }

    void Update() override {
        BossStateMachine::Update();
        TurretToPlayerRotation(*mainTurret, mainTurretRotationSpeed);
        TurretToPlayerRotation(*minigunTurret, minigunTurretRotationSpeed);
    }

private:
    // Declared early because StateInactive names them in its base clause, where they must already
    // be known. StateShooting3 appears only inside a function body, which is compiled once the
    // whole class is known.
    struct StateShooting;
    struct StateShooting2;

    // A burst begins without a delay, so the minigun warns in the pause before it.
    struct StateInactive : CountingPause<BossRail02StateMachine, StateShooting, StateShooting2> {
        using CountingPause::CountingPause;

        void Update() override {
            // The count is tested first, so the minigun spins up only when it is the next to fire,
            // and once in each pause.
            if (shootingTimer >= 1 && AfterOnce(0)) machine.minigunAnimator->SetTrigger("SpinUp");
            if (!machine.HasWaited(0.3f * machine.Calm() + 0.1f)) return;
            if (shootingTimer >= 1)
                machine.Choose<StateShooting>();
            else if (Random(0, 2) == 0)
                machine.Choose<StateShooting3>();
            else
                machine.Choose<StateShooting2>();
        }
    };

    // With a slowness of 0.5 the shots fly at 4 / 0.5 + 20 = 28. A rage of 0.5 and a healthFactor
    // of 0.5 give 3 + 0.5 + 1.5 = 5 shots.
    struct StateShooting : MinigunBurst {
        explicit StateShooting(BossRail02StateMachine& boss)
            : MinigunBurst(boss, boss.minigunFirearm, 20, 4), recoil(boss.minigunAnimator) {}
        Ref<Animator> recoil;

        void OnShot() override { recoil->SetTrigger("Shoot"); }
    };

    // Fires one rocket from each launcher, along its barrel.
    struct StateShooting2 : MiniBoss::Throw<BossRail02StateMachine> {
        using Throw::Throw;

        void OnEnter(State*) override {
            shootingSpeed = machine.Chilled(machine.Slowness());
            for (const Ref<Firearm>& launcher : machine.rocketsFirearm) MiniBoss::SetSpeed(*launcher, 25, 5);
        }
        void Update() override {
            // The turret goes on turning during this state, so the directions are renewed in each
            // frame, before any rocket leaves. A firePoint must not lie on its launcher's own
            // position, as a zero vector has no direction.
            for (const Ref<Firearm>& launcher : machine.rocketsFirearm)
                launcher->shootingDirection = Vec2(launcher->firePoint->Position() - launcher->Position()).Unit();
            if (IsThrowDue()) machine.FireRockets();
            if (HasRested()) Shift<StateInactive>();
        }
    };

    // Fires the beams, which sweep slowly after the hero.
    struct StateShooting3 : StateOf<BossRail02StateMachine> {
        using StateOf::StateOf;

        void OnEnter(State*) override {
            for (const Ref<Railgun>& railgun : machine.railGuns) railgun->InitShoot();
            // Takes the default 40 down to 10 degrees a second. OnLeave multiplies by the same
            // constant, so each entry needs its matching exit, or the turret would stay slow.
            machine.mainTurretRotationSpeed /= kSlowedByBeams;
        }
        void Update() override {
            // Only the first railgun is watched, so the beams should all last equally long. The
            // list must not be empty, since at(0) would throw.
            if (!machine.railGuns.at(0)->isShooting) Shift<StateInactive>();
        }
        void OnLeave(State*) override { machine.mainTurretRotationSpeed *= kSlowedByBeams; }
    };

    void FireRockets() const {
        rocketEventEmitter->Play();
        // Launchers and animators are paired by index, so both lists need the same order. With too
        // few animators, at(i) throws.
        for (size_t i = 0; i < rocketsFirearm.size(); ++i) {
            rocketsFirearm[i]->InitShoot();
            rocketCannonsAnimators.at(i)->SetTrigger("Shoot");
        }
    }

    // Both places are taken from the same moment in the past, so the carriage's own travel does
    // not skew the aim. The 180 degrees make up for a turret that points left at rest: a hero to
    // the right, at angle 0, needs a half turn, and one to the left needs none.
    void TurretToPlayerRotation(SceneObject& turret, float rotationSpeed) const {
        const Vec2 way = TargetPlace(kAimsLate) - Vec2(GetComponent<PositionHistory>()->GetPosition(kAimsLate));
        turret.SetLocalRotation(
            turret.LocalRotation().Toward(Rotation(way.Angle() + 180), rotationSpeed * Time::Delta()));
    }
};
COMPONENT(BossRail02StateMachine)
