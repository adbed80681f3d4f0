#include "bosses/paired_boss.h"
#include "bosses/pauses.h"
#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "engine/animation/animator.h"

// One of two bosses with a laser between them. One of them commands the gun drones, which fire in turn; for the one
// that is left alone they all fire at once.
class BossLaserDuoStateMachine : public PairedBoss {
    static constexpr float kDronesTurnBy = 200; // degrees a second
    static constexpr size_t kSyncedSibling = 2; // the index of what moves with the pair, among its parent's children

public:
    Ref<SceneObject> laserToScale;            // it needs an animator
    std::vector<Ref<Firearm>> dronesFirearms; // the parent of each is its drone, which points left at rest
    FIELDS(laserToScale, dronesFirearms)

    bool isInControl = false;

    void Start() override {
        Volleys inTurn = Volleys::Steady(dronesFirearms, 12, 0.6f, 13);
        inTurn.shootingType = Volleys::ShootingType::SingleFirearmSequence;
        inTurn.randomFirstInSequence = true;

        AddTwice<StateInactive>(*this);
        Add<StateShooting>(*this, inTurn);
        Add<StateShooting2>(*this, Volleys{.firearms = dronesFirearms,
                                           .minNumBulletsInRow = 1,
                                           .numberOfBulletsType = Volleys::NumBullets::ConstantBulletNumber,
                                           .minSpeed = 10});
        stateInactive = &typeid(StateInactive);
        PairedBoss::Start();
        isInControl = true;
        if (secondBoss) secondBoss->GetComponentInParent<BossLaserDuoStateMachine>(kInactiveToo)->isInControl = false;
    }

    void Update() override {
        PairedBoss::Update();
        CheckIfSecondBossIsActive();
        const bool hasJustBeenLeftAlone = !isDoubleBoss && laserToScale->GetComponent<Animator>()->IsLive();
        if (hasJustBeenLeftAlone) {
            laserToScale->SetActive(false);
            isInControl = true;
        }
        if (isInControl) CommandDrones();
    }

    // Drones and laser are not below either boss, so the base doesn't stop them when the last one is killed.
    void OnKill() override {
        PairedBoss::OnKill();
        if (!secondBoss || secondBoss->isDead) laserToScale->SetActive(false);
        for (const Ref<Firearm>& gun : dronesFirearms) gun->shoot = false;
    }

    void OnDestroyCustom() override {
        PairedBoss::OnDestroyCustom();
        DestroyDronesIfAlone();
    }

    void Destroyed() override {
        DestroyDronesIfAlone();
        PairedBoss::Destroyed();
    }

    std::vector<Ref<SyncedObject>> SyncedParts() const override {
        return {Object().Parent()->Children().at(kSyncedSibling)->GetComponent<SyncedObject>()};
    }

private:
    struct StateInactive : RememberingPause<BossLaserDuoStateMachine> {
        using RememberingPause::RememberingPause;

        void Update() override {
            const float additional = float(machine.additionalTimeBetweenAttacks) * (Follows<StateShooting2>() ? 2 : 1);
            const bool hasPaused = machine.HasWaited(additional + machine.Calm());
            if (!machine.isInControl || !machine.canShoot || !hasPaused) return;
            if (machine.isDoubleBoss)
                machine.Choose<StateShooting>();
            else
                machine.Choose<StateShooting2>();
        }
    };

    void CommandDrones() const {
        for (const Ref<Firearm>& gun : dronesFirearms) {
            gun->damageSource = damageableObject->damageInfo.source;
            FirearmToPlayerRotation(*gun->Object().Parent(), kDronesTurnBy);
        }
    }

    void DestroyDronesIfAlone() const {
        if (isDoubleBoss) return;
        for (const Ref<Firearm>& gun : dronesFirearms)
            if (gun) Destroy(gun->Object().Parent());
    }
};
COMPONENT(BossLaserDuoStateMachine)
