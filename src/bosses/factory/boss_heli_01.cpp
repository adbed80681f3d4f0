/*
 * Drives a gunship that switches between a pause, a minigun burst and a bomb drop. The pause
 * counts the bursts and decides which attack comes next. Update turns the minigun toward the hero
 * by itself, outside the states, and isShooting links the two: the burst raises it to hold the
 * gun's aim, and lowers it on leaving.
 */
#include "bosses/factory/minigun_burst.h"
#include "bosses/mini_boss.h"
#include "combat/firearm.h"
#include "engine/animation/animator.h"
#include "engine/time.h"

// A gunship that hovers above the hero. After a few bursts of its minigun it empties its bomb rack.
class BossHeli01StateMachine : public BossStateMachine {
    // Swinging from one side to the other, 90 degrees, takes a quarter of a second.
    static constexpr float kMinigunTurns = 360, kMinigunSwing = 45; // degrees a second, and to each side

public:
    Ref<Firearm> minigunFirearm; // hangs down at rest
    std::vector<Ref<Firearm>> rocketsFirearm;
    FIELDS(minigunFirearm, rocketsFirearm)
    NEEDS("animator parameters: Shoot", "minigunFirearm.firearmAnimator parameters: SpinUp")

    bool isShooting = false;

    void Start() override {
        AddTwice<StateInactive>(*this);
        AddTwice<StateShooting>(*this);
        AddTwice<StateShooting2>(*this);
        BossStateMachine::Start();
    }

    void Update() override {
        BossStateMachine::Update();
        // Once a burst has fired, the gun is no longer turned after the hero, so he can step out
        // of its line.
        if (!isShooting)
            FirearmRotation(*minigunFirearm, TargetCenter() - Vec2(minigunFirearm->firePoint->Position()),
                            kMinigunTurns);
    }

    void OnKill() override {
        BossStateMachine::OnKill();
        Shift<StateInactive>();
    }

private:
    struct StateShooting;
    struct StateShooting2;

    // A burst begins without a delay, so the minigun warns in the pause before it.
    struct StateInactive : CountingPause<BossHeli01StateMachine, StateShooting, StateShooting2> {
        using CountingPause::CountingPause;

        void Update() override {
            if (shootingTimer >= 1 && AfterOnce(0)) machine.minigunFirearm->firearmAnimator->SetTrigger("SpinUp");
            // With Calm() at 1 this gives 0.5 seconds, and at 0.5 it gives 0.35.
            AttackAfter(0.3f * machine.Calm() + 0.2f);
        }
    };

    struct StateShooting : MinigunBurst {
        explicit StateShooting(BossHeli01StateMachine& boss)
            : MinigunBurst(boss, boss.minigunFirearm, 18, 2), gunship(boss) {}
        BossHeli01StateMachine& gunship;

        // Raised by a shot and not on entry, so the gun keeps following the hero until the first
        // one.
        void OnShot() override { gunship.isShooting = true; }
        // Were it left raised, the gun would stop following the hero for good.
        void OnLeave(State*) override { gunship.isShooting = false; }
    };

    // All bombs drop at once.
    struct StateShooting2 : MiniBoss::Throw<BossHeli01StateMachine> {
        using Throw::Throw;

        void OnEnter(State*) override {
            shootingSpeed = machine.Chilled(machine.Slowness());
            for (const Ref<Firearm>& rack : machine.rocketsFirearm) {
                MiniBoss::SetSpeed(*rack, 1, 2);
                rack->shootingDirection = {0, -1};
            }
        }
        void Update() override {
            if (IsThrowDue("Shoot"))
                for (const Ref<Firearm>& rack : machine.rocketsFirearm) rack->InitShoot();
            if (HasRested()) Shift<StateInactive>();
        }
    };

    // Clamps first and then turns by a limited step. A target at 70 degrees gives 45, and a frame
    // of 0.01 seconds brings the gun at most 3.6 degrees closer. The rotation is local, so the
    // swing is measured from the gunship and not from the world.
    static void FirearmRotation(const Firearm& firearm, Vec2 direction, float rotationSpeed) {
        const Rotation wanted(std::clamp(HangingTurn(direction), -kMinigunSwing, kMinigunSwing));
        SceneObject& gun = firearm.Object();
        gun.SetLocalRotation(gun.LocalRotation().Toward(wanted, rotationSpeed * Time::Delta()));
    }
};
COMPONENT(BossHeli01StateMachine)
