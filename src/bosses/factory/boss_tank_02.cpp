#include "bosses/boss_state_machine_2.h"
#include "bosses/mini_boss.h"
#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "coop/messages/enemy_messages.h"
#include "enemies/enemy_time.h"
#include "enemies/paths/follow_path.h"
#include "engine/animation/animator.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/scenes/scene.h"

// A tank that parks at one end of its path and shells a hero in front of its cannon. After a few volleys it drives to
// the other end and swings the cannon round, and also when nobody stays in front of it. Parked, it stamps on whoever
// comes close. Its minigun fires by the clock. The host decides only when it leaves.
class BossTank02StateMachine : public BossStateMachine2 {
    static constexpr int kVolleysOnOneSide = 4;
    static constexpr float kPatience = 4;      // seconds without a volley
    static constexpr float kCannonSwing = 20;  // degrees up and down
    static constexpr float kMirroredAt = 0.9f; // of the flip
    static constexpr float kSeriesPause = 2;   // seconds
    static constexpr float kSpinsUpAt = 0.4f;  // seconds before a series

public:
    Ref<FollowPathWithMovingAnimation> followPath;
    Ref<Firearm> mainCannnonFirearm; // points left until it is mirrored
    Ref<SceneObject> secondFirepoint;
    float cannonRotationSpeed = 130; // degrees a second, for both guns
    Ref<Firearm> minigunFirearm;     // points left at rest
    int minigunBulletsInSeries = 4;
    float timeBetweenBullets = 0.1f, timeBetweenSeries = kSeriesPause; // seconds; the second one counts down
    Ref<SoundEventEmitter> startEventEmitter, loopEventEmitter, stopEventEmitter;
    FIELDS(followPath, mainCannnonFirearm, secondFirepoint, cannonRotationSpeed, minigunFirearm, minigunBulletsInSeries,
           timeBetweenBullets, timeBetweenSeries, startEventEmitter, loopEventEmitter, stopEventEmitter)
    NEEDS("animator parameters: AttackClose", "mainCannnonFirearm.firearmAnimator states: Idle Flip_01",
          "mainCannnonFirearm.firearmAnimator parameters: Flip Flip2",
          "minigunFirearm.firearmAnimator parameters: SpinUp")

    Rotation targetRotation; // of the gun that was aimed last

    void Start() override {
        AddTwice<StateInactive>(*this);
        Volleys& shells = Add<StateShooting>(*this, Volleys::Fan({mainCannnonFirearm}, 3, 30));
        shells.aimType = Volleys::AimType::InFrontOfSelf;
        shells.secondFirePoints = {secondFirepoint};
        stateInactive = &typeid(StateInactive);
        followPath->isGoingToStopOnTarget = true;
        BossStateMachine2::Start();
    }

    void Update() override {
        BossStateMachine2::Update();
        if (followPath->isStopped) MiniBoss::LashOutIfClose(*this);
        AimCannon();
        FirearmRotation(TargetCenter(), minigunFirearm->Object(), cannonRotationSpeed, 360, 0, 1);
        if (CannonAnimator().StateTime() > kMirroredAt) FinishFlip();
        WorkMinigun();
    }

    void OnKill() override {
        BossStateMachine2::OnKill();
        FinishFlip();
    }

    void Depart() {
        canShoot = false; // until it is parked again
        followPath->isStopped = false;
        followPath->isOnTarget = false;
        animator->ResetTrigger("AttackClose");
        loopEventEmitter->Play();
        startEventEmitter->Play();
    }

private:
    struct StateInactive : StateOf<BossTank02StateMachine> {
        using StateOf::StateOf;
        int shootsOnOneSideOfMap = kVolleysOnOneSide;
        float silentTime = 0;                       // seconds that it has been parked without a volley
        static inline double actualTimeToShoot = 0; // seconds for which the hero has stood in front of the cannon

        void OnEnter(State*) override {
            --shootsOnOneSideOfMap;
            actualTimeToShoot = 0;
            silentTime = 0;
        }
        void Update() override {
            FireAtHeroInFront();
            const bool hasArrived = machine.followPath->isStopped && !machine.canShoot;
            if (hasArrived) Park();
            silentTime = machine.canShoot ? silentTime + EnemyDelta() : 0;
            const bool wantsToLeave = shootsOnOneSideOfMap < 1 || silentTime > kPatience;
            if (wantsToLeave && machine.canShoot && Decides()) {
                machine.Depart();
                TankPathSyncMessage::Send();
            }
        }

        void FireAtHeroInFront() {
            actualTimeToShoot += EnemyDelta();
            const bool hasAimed = actualTimeToShoot > 0.6f * machine.Calm() + 0.1f;
            if (hasAimed && machine.canShoot && machine.CheckIfPlayerIsOnRightSideOfCannon()) Shift<StateShooting>();
        }

        // Parks the tank; called in every frame from its arrival until the cannon lies level.
        void Park() {
            if (machine.loopEventEmitter->IsPlaying()) {
                machine.loopEventEmitter->Stop();
                if (!machine.stopEventEmitter->IsPlaying()) machine.stopEventEmitter->Play();
            }
            shootsOnOneSideOfMap = kVolleysOnOneSide;
            RotateFirearm(machine.Cannon(), Rotation(0), machine.cannonRotationSpeed);
            if (machine.Cannon().LocalRotation() != Rotation(0)) return;
            actualTimeToShoot = 0;
            machine.canShoot = true;
            machine.CannonAnimator().SetTrigger("Flip");
            machine.CannonAnimator().SetBool("Flip2", false);
        }
    };

    SceneObject& Cannon() const { return mainCannnonFirearm->Object(); }
    Animator& CannonAnimator() const { return *mainCannnonFirearm->firearmAnimator; }
    bool PointsLeft() const { return Cannon().LocalScale().x > 0; }

    bool CheckIfPlayerIsOnRightSideOfCannon() const {
        const float across = TargetCenter().x - mainCannnonFirearm->firePoint->Position().x;
        return PointsLeft() ? across < 0 : across > 0;
    }

    void AimCannon() {
        if (!CheckIfPlayerIsOnRightSideOfCannon()) {
            RotateFirearm(Cannon(), Rotation(0), cannonRotationSpeed);
            StateInactive::actualTimeToShoot = 0;
        } else if (followPath->isStopped && canShoot && CannonAnimator().IsIn("Idle")) {
            const float ahead = PointsLeft() ? 180 : 0;
            FirearmRotation(TargetCenter(), Cannon(), cannonRotationSpeed, ahead + kCannonSwing, ahead - kCannonSwing,
                            PointsLeft() ? 1 : -1);
        }
    }

    // The limits are directions: from 0 to 360 for a gun that points left, whose `scaleSign` is 1.
    void FirearmRotation(Vec2 target, SceneObject& gun, float rotationSpeed, float upperLimit, float lowerLimit,
                         int scaleSign) {
        const Rotation direction((target - Vec2(gun.Position())).Angle());
        targetRotation = Rotation(scaleSign == 1 ? std::clamp(direction.Degrees(), lowerLimit, upperLimit) + 180
                                                 : std::clamp(direction.Signed(), lowerLimit, upperLimit));
        RotateFirearm(gun, targetRotation, rotationSpeed);
    }

    // The clip only shows the swing. The mirroring that lasts is done here, once for each flip.
    void FinishFlip() const {
        if (!CannonAnimator().IsIn("Flip_01") || CannonAnimator().GetBool("Flip2")) return;
        Vec3 scale = Cannon().LocalScale();
        scale.x = -scale.x;
        Cannon().SetLocalScale(scale);
        CannonAnimator().SetBool("Flip2", true);
    }

    // The minigun spins up before each series, which also warns the heroes.
    void WorkMinigun() {
        const bool wasResting = timeBetweenSeries > kSpinsUpAt;
        timeBetweenSeries -= EnemyDelta();
        const bool isResting = timeBetweenSeries > kSpinsUpAt;
        if (wasResting && !isResting) minigunFirearm->firearmAnimator->SetTrigger("SpinUp");
        if (timeBetweenSeries < 0) {
            StartRoutine(MinigunShooting());
            timeBetweenSeries = kSeriesPause;
        }
    }

    Routine MinigunShooting() {
        for (int shot = 0; shot < minigunBulletsInSeries; ++shot) {
            co_await Seconds(timeBetweenBullets);
            if (!IsEnabled()) co_return; // it has been killed
            ShootAtTarget(*minigunFirearm);
        }
    }
};
COMPONENT(BossTank02StateMachine)

void TankPathSyncMessage::Process() {
    const auto tank = FindFirstIn<BossTank02StateMachine>(Scenes::Active());
    if (tank && !tank->Body()->isDead) tank->Depart();
}
