#include "bosses/hive/boss_beam.h"
#include "bosses/pauses.h"
#include "combat/damageable_object_enemy.h"
#include "enemies/enemy_time.h"
#include "engine/animation/animator.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/physics/body.h"
#include "engine/random.h"
#include "world/world.h"

// Hangs still and fires a few aimed beams, then a special one: a sweep or, once it is wounded, every other time one
// great shot. Its side guns fire by the clock, whatever else it does.
class BossLaserCannonStateMachine : public BossStateMachine2 {
    enum Shared : size_t { kBeam, kHeadFollows, kSharedValues };
    enum Beam { kAimed, kFromRight, kFromLeft, kBeams };
    static constexpr float kMegaAttackBelow = 0.75f;                                    // of its health
    static constexpr float kHeadTurnsBy = 140, kHeadReturnsBy = 100, kGunsTurnBy = 180; // degrees a second
    static constexpr float kRemovedAfter = 0.01f; // seconds: the victory and the drops still look for the machine

public:
    Ref<Animator> mainObjAnimator;
    Ref<Firearm> mainFirearm;
    Ref<SceneObject> mainSecondFirepoint;   // what the great shot is aimed at
    std::vector<Ref<Firearm>> sideFirearms; // the grandparent of each is what turns
    float timeBetweenSideAttacks = 0;       // seconds
    Ref<SceneObject> laserBeamTransform, laserBeamToScale, secondBeamTransform;
    int additionalTimeAfterMegaAttack = 1; // seconds
    Ref<SoundEventEmitter> laserEventEmitter;
    FIELDS(mainObjAnimator, mainFirearm, mainSecondFirepoint, sideFirearms, timeBetweenSideAttacks, laserBeamTransform,
           laserBeamToScale, secondBeamTransform, additionalTimeAfterMegaAttack, laserEventEmitter)
    NEEDS("mainObjAnimator parameters: Shoot_01 Shoot_02 RotateFromRight RotateFromLeft",
          "mainObjAnimator states: Idle Shoot_01_Start Shoot_02 RotateFromRight RotateFromLeft",
          "sideFirearms.firearmAnimator parameters: Dead")

    float actualTimeBetweenAttacks = 0; // seconds until the side guns fire
    int basicLaserAttackCount = 3;      // aimed beams until the special one
    bool canMegaAttack = false, hadMegaAttackBefore = true;

    void Start() override {
        Body()->syncedRandomValues.assign(kSharedValues, 0);
        AddTwice<StateInactive>(*this);
        AddTwice<StateLaserBasic>(*this);
        AddTwice<StateLaserMegaAttack>(*this);
        stateInactive = &typeid(StateInactive);
        BossStateMachine2::Start();
        animator = mainObjAnimator;
    }

    void Update() override {
        BossStateMachine2::Update();
        if (World::FindInstance()->CanEnemiesAttack()) WorkSideGuns();
    }

    void OnDestroyCustom() override {
        for (const Ref<Firearm>& gun : sideFirearms) gun->firearmAnimator->SetTrigger("Dead");
        laserEventEmitter->Stop();
        DestroyComponent(*this, kRemovedAfter);
        BossStateMachine2::OnDestroyCustom();
    }

private:
    struct StateInactive : RememberingPause<BossLaserCannonStateMachine> {
        using RememberingPause::RememberingPause;
        bool canRotateToPlayer = true; // false while the head returns to rest for a special beam

        void OnEnter(State* previous) override {
            RememberingPause::OnEnter(previous);
            canRotateToPlayer = true;
            std::vector<int>& shared = machine.damageableObject->syncedRandomValues;
            shared.resize(kSharedValues); // the other device may have sent any number
            shared[kHeadFollows] = 1;
        }
        void Update() override {
            if (!World::FindInstance()->CanEnemiesAttack()) return;
            TurnHead();
            if (machine.HealthShare() < kMegaAttackBelow) machine.canMegaAttack = true;
            const int rest = Follows<StateLaserMegaAttack>() ? machine.additionalTimeAfterMegaAttack : 0;
            if (machine.HasWaited(0.3f * machine.Calm() + 0.4f + float(rest))) ChooseAttack();
        }

        void ChooseAttack() {
            if (machine.basicLaserAttackCount >= 1) {
                --machine.basicLaserAttackCount;
                ChooseBeam(kAimed);
                return;
            }
            if (canRotateToPlayer) machine.ShareValue(kHeadFollows, 0);
            canRotateToPlayer = false;
            const bool isHeadAtRest = machine.head->LocalRotation() == Rotation(0);
            if (isHeadAtRest) ChooseSpecialAttack();
        }

        void TurnHead() {
            if (!Decides()) canRotateToPlayer = machine.SharedValue(kHeadFollows, 2) == 1;
            if (canRotateToPlayer)
                machine.ObjectRotationToPlayer(*machine.head, kHeadTurnsBy, false);
            else
                RotateFirearm(*machine.head, Rotation(0), kHeadReturnsBy);
        }
        void ChooseSpecialAttack() {
            machine.basicLaserAttackCount = machine.canMegaAttack ? Random(2, 4) : Random(3, 6);
            if (machine.hadMegaAttackBefore) {
                machine.hadMegaAttackBefore = !machine.canMegaAttack; // until it can do one, every attack is a sweep
                ChooseBeam(machine.TargetCenter().x > machine.Position().x ? kFromRight : kFromLeft);
            } else {
                machine.hadMegaAttackBefore = true;
                machine.laserEventEmitter->Play();
                machine.Choose<StateLaserMegaAttack>();
            }
        }
        void ChooseBeam(Beam beam) {
            machine.ShareValue(kBeam, beam);
            machine.Choose<StateLaserBasic>();
        }
    };

    // Fires an aimed beam or a sweep. The animation shows the beam, and turns it in a sweep.
    struct StateLaserBasic : StateOf<BossLaserCannonStateMachine> {
        using StateOf::StateOf;
        bool waitingForAttackAnimation = false;

        void OnEnter(State*) override {
            constexpr AnimatorName kTriggers[kBeams] = {"Shoot_01", "RotateFromRight", "RotateFromLeft"};
            waitingForAttackAnimation = true;
            machine.laserEventEmitter->Play();
            const int beam = machine.SharedValue(kBeam, kBeams);
            if (beam != kAimed) machine.head->SetLocalRotation(Rotation(0));
            machine.animator->SetTrigger(kTriggers[beam]);
        }
        void Update() override {
            const Animator& cannon = *machine.animator;
            if (!waitingForAttackAnimation) {
                machine.MeasureBeam();
                if (cannon.IsIn("Idle")) Shift<StateInactive>();
            }
            if (cannon.IsIn("Shoot_01_Start") || cannon.IsIn("RotateFromRight") || cannon.IsIn("RotateFromLeft"))
                waitingForAttackAnimation = false;
        }
    };

    // Fires the great shot. The cannon holds its pose for as long as the shot flies.
    struct StateLaserMegaAttack : StateOf<BossLaserCannonStateMachine> {
        using StateOf::StateOf;
        bool waitingForAttackAnimation = false, hadShot = false;
        Ref<::Body> bullet;

        void OnEnter(State*) override {
            machine.animator->SetBool("Shoot_02", true);
            waitingForAttackAnimation = true;
            hadShot = false;
            bullet = nullptr;
            machine.head->SetLocalRotation(Rotation(0));
        }
        void Update() override {
            machine.MeasureBeam();
            if (waitingForAttackAnimation) {
                waitingForAttackAnimation = !machine.animator->IsIn("Shoot_02");
                return;
            }
            if (hadShot)
                WatchShot();
            else
                Shoot();
            if (machine.animator->IsIn("Idle")) Shift<StateInactive>();
        }
        void OnLeave(State*) override { machine.animator->SetBool("Shoot_02", false); } // a client may leave early

        void Shoot() {
            hadShot = true;
            Firearm& gun = *machine.mainFirearm;
            gun.projectilesList.clear(); // until the gun fires, it still lists the shot of the last time
            gun.shootingDirection = machine.mainSecondFirepoint->Position() - gun.firePoint->Position();
            gun.InitShoot();
        }
        void WatchShot() {
            const std::vector<Ref<::Body>>& shots = machine.mainFirearm->projectilesList;
            if (shots.empty()) return;
            bullet = shots.front();
            if (!bullet || !bullet->Object().IsActive()) machine.animator->SetBool("Shoot_02", false);
        }
    };

    void MeasureBeam() const { MeasureBossBeam(laserBeamTransform, laserBeamToScale, secondBeamTransform); }

    void WorkSideGuns() {
        actualTimeBetweenAttacks -= EnemyDelta();
        for (const Ref<Firearm>& gun : sideFirearms)
            ObjectRotationToPlayer(*gun->Object().Parent()->Parent(), kGunsTurnBy, false);
        if (actualTimeBetweenAttacks > 0) return;
        actualTimeBetweenAttacks = timeBetweenSideAttacks;
        for (const Ref<Firearm>& gun : sideFirearms) ShootAtTarget(*gun);
    }
};
COMPONENT(BossLaserCannonStateMachine)
