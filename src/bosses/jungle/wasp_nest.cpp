#include "bosses/mini_boss.h"
#include "combat/firearm.h"
#include "combat/projectiles/ammo.h"
#include "enemies/spawning/spawn_counted_on_scene.h"
#include "engine/animation/animator.h"
#include "engine/random.h"
#include "engine/scenes/scene.h"

// Hangs still, and sprays stings at its target. While few wasps are alive it sends out more instead.
class WaspNest : public BossStateMachine {
    static constexpr int kFewWasps = 2;      // with so many alive or fewer it sends out more
    static constexpr int kMostFansInRow = 7; // after these it does so anyway
    static constexpr int kWaspsInside = 14;

public:
    struct FirepointsListWrapper {
        std::vector<Ref<SceneObject>> list;
        FIELDS(list)
    };
    Ref<Firearm> bulletsFirearm;
    std::vector<Ref<Firearm>> waspFirearms;            // one for each exit of the largest group
    std::vector<Ref<Ammo>> waspsAmmoList;              // what becomes an ordinary wasp, and what becomes a shooter
    std::vector<FirepointsListWrapper> firePointsList; // groups of exits
    FIELDS(bulletsFirearm, waspFirearms, waspsAmmoList, firePointsList)
    NEEDS("animator parameters: Attack Attack_01")

    void Start() override {
        Add<StateInactive>(*this);
        Add<StateShooting>(*this);
        Add<StateShooting2>(*this);
        BossStateMachine::Start();
    }

private:
    struct StateInactive : StateOf<WaspNest> {
        using StateOf::StateOf;
        float attackDelay = 0; // seconds
        int shootingSinceLastSpawning = 0;

        void OnEnter(State* previousState) override {
            machine.CountWasps();
            attackDelay = dynamic_cast<StateShooting2*>(previousState) ? 1.2f : 0.4f;
        }
        void Update() override {
            machine.HeadRotation(); // its snout shows where the stings would go
            if (!machine.HasWaited(attackDelay + 0.8f * machine.Calm() + 0.3f)) return;
            const bool wantsWasps = machine.waspCounter <= kFewWasps || shootingSinceLastSpawning >= kMostFansInRow;
            if (wantsWasps && machine.totalWaspsSpawned < kWaspsInside)
                machine.Choose<StateShooting2>();
            else
                machine.Choose<StateShooting>();
        }
        void OnLeave(State* nextState) override {
            shootingSinceLastSpawning = dynamic_cast<StateShooting*>(nextState) ? shootingSinceLastSpawning + 1 : 0;
        }
    };

    // Fires one fan of stings at where its target stands as it begins to swell. The gun's own delay leaves time for
    // that.
    struct StateShooting : MiniBoss::Burst<WaspNest> {
        using Burst::Burst;
        void OnEnter(State*) override {
            Firearm& gun = *machine.bulletsFirearm;
            machine.AimAtTarget(gun);
            MiniBoss::SetSpeed(gun, 6 / machine.Slowness() + 7, 3);
            gun.numberOfBullets = std::max(4, Round(3 * machine.GetDangerFactor() + 2));
            gun.maxNumberOfBullets = gun.numberOfBullets + 3;
            shootingSpeed = MiniBoss::Spacing(machine, machine.Slowness() / 2.5f);
            numBullets = 1;
        }
        void Update() override {
            if (IsShotDue()) {
                machine.bulletsFirearm->InitShoot();
                machine.animator->SetTrigger("Attack_01");
            }
            if (HasRested(3)) Shift<StateInactive>();
        }
    };

    // Wasps leave by one group of exits.
    struct StateShooting2 : MiniBoss::Throw<WaspNest> {
        using Throw::Throw;
        void OnEnter(State*) override {
            shootingSpeed = machine.Chilled(machine.Slowness());
            if (Decides()) machine.ShareValues({Random(0, int(machine.firePointsList.size()))});
        }
        void Update() override {
            if (IsThrowDue("Attack")) machine.ReleaseWasps();
            if (HasRested()) Shift<StateInactive>();
        }
    };

    // Wasps that are still on their way out count too.
    void CountWasps() {
        const std::vector<Ref<SpawnCountedOnScene>> spawns = FindAll<SpawnCountedOnScene>();
        waspCounter = int(spawns.size());
        hasShooter = std::ranges::any_of(spawns, [](const auto& wasp) { return wasp->isShooter; });
    }

    void ReleaseWasps() {
        const auto& exits = firePointsList.at(size_t(SharedValue(0, int(firePointsList.size())))).list;
        for (size_t i = 0; i < exits.size(); ++i) {
            Firearm& launcher = *waspFirearms.at(i);
            launcher.firePoint = exits[i];
            launcher.shootingDirection = exits[i]->Position() - Position();
            launcher.ammo = waspsAmmoList.at(hasShooter ? 0 : 1);
            hasShooter = true; // one is enough
            launcher.InitShoot();
            ++totalWaspsSpawned;
        }
    }

    int waspCounter = 0, totalWaspsSpawned = 0;
    bool hasShooter = false;
};
COMPONENT(WaspNest)
