#include "bosses/boss_state_machine_2.h"
#include "combat/firearm.h"
#include "enemies/paths/follow_path.h"
#include "engine/audio/sound_event_emitter.h"

// A tank that drives to and fro and fires fans of shells. Now and then it halts and shells a row of points, beginning
// at the hero's end. Each device decides this by itself.
class BossTank01StateMachine : public BossStateMachine2 {
public:
    Ref<FollowPathWithMovingAnimation> followPath;
    Ref<Firearm> mainCannnonFirearm; // points up at rest
    float cannonRotationSpeed = 130; // degrees a second
    Ref<Firearm> pointShootingFirearm;
    std::vector<Ref<SceneObject>> worldToShootPoints; // in their order along the row
    Ref<SoundEventEmitter> startEventEmitter, loopEventEmitter, stopEventEmitter;
    FIELDS(followPath, mainCannnonFirearm, cannonRotationSpeed, pointShootingFirearm, worldToShootPoints,
           startEventEmitter, loopEventEmitter, stopEventEmitter)

    Rotation targetRotation; // of the cannon

    void Start() override {
        AddTwice<StateInactive>(*this);
        Add<StateShooting2>(*this, Volleys::Steady({pointShootingFirearm}, 1, 0.2f, 30)).aimType =
            Volleys::AimType::CustomDirection;
        Add<StateShooting>(*this, Volleys{.firearms = {mainCannnonFirearm},
                                          .minNumBulletsInRow = 1,
                                          .startNumberOfBullets = 4,
                                          .bulletsModifier = 1,
                                          .anglePerBullet = 7,
                                          .bulletsSpeedType = Volleys::BulletsSpeedType::ConstantGivenValue,
                                          .minSpeed = 25,
                                          .maxSpeed = 33});
        stateInactive = &typeid(StateInactive);
        BossStateMachine2::Start();
    }

    void Update() override {
        BossStateMachine2::Update();
        const bool drives = !followPath->isStopped;
        if (drives) {
            FirearmRotation(TargetCenter(), mainCannnonFirearm->Object(), cannonRotationSpeed);
            if (!loopEventEmitter->IsPlaying()) loopEventEmitter->Play();
        } else {
            loopEventEmitter->Stop();
        }
        // This multiplies the speed again in every frame, so it soon comes to one of its limits: the lower one while
        // the danger factor is below 1, the upper one above that.
        followPath->Speed =
            std::clamp(followPath->Speed * GetDangerFactor(), followPath->minimumSpeed, followPath->maximumSpeed);
    }

private:
    struct StateInactive : StateOf<BossTank01StateMachine> {
        using StateOf::StateOf;
        int shootingTimer = 4; // fans until the row is shelled
        int pointToShoot = 0;  // how many points are left
        int actualPointIndex = 0;
        bool increasePointIndex = false;

        void OnEnter(State* previousState) override {
            const bool hasStruck = dynamic_cast<StateShooting2*>(previousState);
            shootingTimer = hasStruck ? 4 : shootingTimer - 1;
            const bool isRowDone = hasStruck && pointToShoot <= 0;
            if (isRowDone) DriveOn();
        }
        void Update() override {
            const float pause = 0.45f + 0.3f * (1 - machine.healthFactor) + 0.3f * (1 - machine.rageFactor);
            if (machine.EnemyTimeInState() <= pause) return;
            const bool isTimeForRow = shootingTimer < 1;
            if (isTimeForRow) BeginRow();
            if (isTimeForRow || pointToShoot > 0)
                StrikeWhenAimed();
            else
                Shift<StateShooting>();
        }

        void DriveOn() {
            if (machine.followPath->isStopped) machine.startEventEmitter->Play();
            machine.followPath->isStopped = false;
        }

        // Halts for the row of points. It begins anew in each frame until the first strike, so that it keeps to the
        // hero's end.
        void BeginRow() {
            if (!machine.followPath->isStopped) machine.stopEventEmitter->Play();
            machine.followPath->isStopped = true;
            pointToShoot = int(machine.worldToShootPoints.size());
            ChooseStartPoint();
        }

        // Turns the cannon toward the next point, and fires once it is there.
        void StrikeWhenAimed() {
            const Vec2 point = machine.worldToShootPoints.at(size_t(actualPointIndex))->Position();
            SceneObject& cannon = machine.mainCannnonFirearm->Object();
            machine.FirearmRotation(point, cannon, 2 * machine.cannonRotationSpeed);
            const bool isAimed = cannon.LocalRotation() == machine.targetRotation;
            if (!isAimed) return;

            Firearm& gun = *machine.pointShootingFirearm;
            gun.shootingDirection = point - Vec2(gun.firePoint->Position());
            --pointToShoot;
            actualPointIndex += increasePointIndex ? 1 : -1;
            Shift<StateShooting2>();
        }

        void ChooseStartPoint() {
            const auto distanceOf = [this](int index) {
                return (Vec2(machine.worldToShootPoints.at(size_t(index))->Position()) - machine.TargetCenter())
                    .Length();
            };
            const int last = int(machine.worldToShootPoints.size()) - 1;
            increasePointIndex = distanceOf(0) <= distanceOf(last);
            actualPointIndex = increasePointIndex ? 0 : last;
        }
    };

    // The cannon never points below the horizontal.
    void FirearmRotation(Vec2 target, SceneObject& gun, float rotationSpeed) {
        const float angle = (target - Vec2(Position())).Angle();
        targetRotation = Rotation(angle < -90 ? 90 : std::max(angle, 0.f) - 90);
        RotateFirearm(gun, targetRotation, rotationSpeed);
    }
};
COMPONENT(BossTank01StateMachine)
