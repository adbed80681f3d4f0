// The two great sundews.
#include "bosses/mini_boss.h"
#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "combat/projectiles/spawn_object_on_collision.h"
#include "coop/messages/enemy_messages.h"
#include "core/run/session_data.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/scenes/scene.h"
#include "hero/platformer_character_2d.h"

// A plant that spits from its head and sows helpers, which end with it. The `headAnimator` of its damage model swings
// the stalk on which it sits.
class SundewBoss : public BossStateMachine {
public:
    Ref<Firearm> headFirearm, seedsFirearm;
    Ref<SoundEventEmitter> soundChangeDirectionEventEmitter;
    FIELDS(headFirearm, seedsFirearm, soundChangeDirectionEventEmitter)
    NEEDS("animator parameters: Attack_01")

    void Update() override {
        BossStateMachine::Update();
        // A plant whose animator lacks this parameter has no close attack, so the parameter itself
        // switches the attack on.
        if (animator->HasParameter("AttackClose")) MiniBoss::LashOutIfClose(*this);
        PlaySwingSound();
        if (Decides()) HeadAnimationSyncMessage::Send(*damageableObject);
    }

    // The helpers die first: the base disables this component, which would take them away without a reward.
    void OnKill() override {
        // `Helpers` returns a list of its own, so helpers that die in this loop don't disturb it.
        for (const Ref<DamageableObjectEnemy>& helper : Helpers()) EndHelper(*helper);
        BossStateMachine::OnKill();
    }

    void OnDestroyCustom() override {
        // The remains may be missing, and then there is nothing to turn. This comes before the
        // base class, while the plant and its stalk can still be asked for their rotation.
        if (const Ref<SceneObject> remains = FindObject("BossSundew_Gib_Base")) TurnRemains(*remains);
        BossStateMachine::OnDestroyCustom();
    }

    void Disabled() override {
        if (!player || !SessionData::FindInstance()) return; // it never fought, or the run is over
        if (Object().IsDoomed()) return;                     // the whole room goes, with the helpers
        for (const Ref<SpawnObjectOnCollision>& seed : FindAll<SpawnObjectOnCollision>())
            if (seed->Object().tag == "EnemyAmmo") seed->Object().SetActive(false); // back to its pool
        for (const Ref<DamageableObjectEnemy>& helper : Helpers()) {
            // A helper that is already on its way out must not be ended a second time.
            if (helper->Object().IsDoomed()) continue;
            helper->DestroyMe();
            Destroy(helper->Object());
        }
    }

protected:
    // `Spitting` and `Sowing` go back to the pause by this index, because as shared code they
    // can't name the `StateInactive` of a plant. Both plants must therefore add that state first.
    static constexpr int kPauseState = 0;                      // the index of each plant's StateInactive
    static constexpr int kSeedSpeed = 15, kSeedSpeedRange = 5; // units a second

    virtual void TurnRemains(SceneObject&) const {}      // so that they stand as the stalk stood
    // Runs from 0.1 seconds with `Calm()` at 0 to 0.4 with it at 1.
    float Pause() const { return 0.1f + 0.3f * Calm(); } // seconds

    void Fire(Firearm& gun) const {
        gun.InitShoot();
        attackEvent->Play();
    }

    // Spits a burst, rests for the time of `kRest` more shots, and returns to the pause.
    template <class Boss, int kRest> struct Spitting : MiniBoss::Burst<Boss> {
        using MiniBoss::Burst<Boss>::Burst;
        void Update() override {
            // The base class depends on the template parameter, so its members are found only
            // through `this->`.
            Boss& plant = this->machine;
            // Aims in each frame before the shot is tested, so that each shot of a burst goes to
            // where the target is now.
            plant.AimAtTarget(*plant.headFirearm);
            if (this->IsShotDue()) {
                plant.Fire(*plant.headFirearm);
                plant.animator->SetTrigger("Attack_01");
            }
            if (this->HasRested(kRest)) plant.Shift(kPauseState);
        }
    };

    struct Sowing : MiniBoss::Throw<SundewBoss> {
        using Throw::Throw;
        // Has to run in `OnEnter`, before `Sow` asks for the first time whether the throw is due.
        void Prepare(float seconds) {
            shootingSpeed = machine.Chilled(seconds);
            MiniBoss::SetSpeed(*machine.seedsFirearm, kSeedSpeed, kSeedSpeedRange);
        }
        // Called in each frame of the state. It keeps aiming, fires when the throw falls due, and
        // returns to the pause after `rest`.
        void Sow(AnimatorName trigger, float rest) {
            Firearm& gun = *machine.seedsFirearm;
            machine.AimAtTarget(gun);
            gun.shootingDirection = gun.shootingDirection.Unit();
            if (IsThrowDue(trigger)) machine.Fire(gun);
            if (HasRested(rest)) machine.Shift(kPauseState);
        }
    };

private:
    void PlaySwingSound() {
        // A stalk at rest counts as moving to the right, so stopping after a swing to the left
        // also counts as a turn.
        const float sign = damageableObject->averageVelocity.x < 0 ? -1 : 1;
        const bool hasTurned = sign != lastFrameVelocitySign;
        // Kept up to date before the fight as well, so that its start doesn't set off the sound
        // for an old turn. The first frame differs from the initial 0 and counts as a turn, which
        // is silent unless the fight has begun.
        lastFrameVelocitySign = sign;
        if (hasTurned && bossFightStarted) soundChangeDirectionEventEmitter->Play();
    }

    std::vector<Ref<DamageableObjectEnemy>> Helpers() const {
        std::vector<Ref<DamageableObjectEnemy>> enemies = FindAllIn<DamageableObjectEnemy>(Object().GetScene());
        std::erase_if(enemies, [](const Ref<DamageableObjectEnemy>& enemy) { return !IsHelper(*enemy); });
        return enemies;
    }

    // Besides the plant and its parts, every living enemy in the room counts as one.
    static bool IsHelper(const DamageableObjectEnemy& enemy) {
        // The search upwards includes inactive objects, so a part of the plant isn't taken for a
        // helper while its boss is switched off.
        const bool belongsToBoss = enemy.isBoss || enemy.GetComponentInParent<BossStateMachine>(kInactiveToo);
        return !enemy.isDead && !belongsToBoss && !DamageInfo::IsPassiveObject(enemy.damageInfo.source);
    }

    float lastFrameVelocitySign = 0;
};
COMPONENT(SundewBoss)

// Spits one wide fan at a time.
class BossSundew01StateMachine : public SundewBoss {
public:
    Ref<SceneObject> rootTransform;
    FIELDS(rootTransform)
    NEEDS("animator parameters: AttackClose")

    void Start() override {
        // Must stay first, because `kPauseState` is its index.
        Add<StateInactive>(*this);
        Add<StateShooting>(*this);
        Add<StateShooting2>(*this);
        SundewBoss::Start();
    }

private:
    struct StateShooting : Spitting<BossSundew01StateMachine, 3> {
        using Spitting::Spitting;
        void OnEnter(State*) override {
            Firearm& gun = *machine.headFirearm;
            machine.AimAtTarget(gun);
            MiniBoss::SetSpeed(gun, 4 / machine.Slowness() + 12);
            // The fan grows from 8 bullets with both factors at 0 to 1 + 8 + 8 = 17 with both at
            // 1. It leaves as one shot, which is why `numBullets` is 1.
            gun.numberOfBullets = Round(machine.rageFactor + 8 * machine.healthFactor + 8);
            shootingSpeed = MiniBoss::Spacing(machine, machine.Slowness() / 2.5f);
            numBullets = 1;
        }
    };

    struct StateShooting2 : Sowing {
        using Sowing::Sowing;
        void OnEnter(State*) override { Prepare(machine.Slowness()); }
        void Update() override { Sow("Attack_01", MiniBoss::kFirstShot); }
    };

    struct StateInactive : CountingPause<BossSundew01StateMachine, StateShooting, StateShooting2> {
        using CountingPause::CountingPause;
        void Update() override { AttackAfter(machine.Pause()); }
    };

    void TurnRemains(SceneObject& remains) const override {
        // Without this child the remains keep the rotation they have.
        if (const Ref<SceneObject> stalk = rootTransform->FindChild("Graphic"))
            remains.SetLocalRotation(stalk->LocalRotation());
    }
};
COMPONENT(BossSundew01StateMachine)

// Spits bursts.
class BossSundew02StateMachine : public SundewBoss {
    static constexpr float kInitialDelay = 1.1f, kRestAfterSeed = 0.5f; // seconds

public:
    NEEDS("animator parameters: Attack_02")

    void Start() override {
        // Must stay first here as well, for `kPauseState`.
        Add<StateInactive>(*this);
        Add<StateShooting>(*this);
        Add<StateShooting2>(*this);
        SundewBoss::Start();
    }

private:
    struct StateShooting : Spitting<BossSundew02StateMachine, 1> {
        using Spitting::Spitting;
        void OnEnter(State*) override {
            machine.AimAtTarget(*machine.headFirearm);
            MiniBoss::SetSpeed(*machine.headFirearm, 8 / machine.Slowness() + 8, 4);
            shootingSpeed = MiniBoss::Spacing(machine, machine.Slowness() / 2);
            // A burst has 3 shots with both factors at 0, and 1 + 2 + 3 = 6 with both at 1.
            numBullets = Round(machine.rageFactor + 2 * machine.healthFactor + 3);
        }
    };

    struct StateShooting2 : Sowing {
        using Sowing::Sowing;
        void OnEnter(State*) override {
            // Before any chill this is 0.6 + 0.5 + 0.2 = 1.3 seconds with both factors at 0, and
            // 0.6 with both at 1.
            Prepare(0.6f + 0.5f * (1 - machine.rageFactor) + 0.2f * (1 - machine.healthFactor));
        }
        void Update() override { Sow("Attack_02", kRestAfterSeed); }
    };

    struct StateInactive : CountingPause<BossSundew02StateMachine, StateShooting, StateShooting2> {
        using CountingPause::CountingPause;
        // With `Calm()` at 1 the first pause lasts 1.1 + 0.4 = 1.5 seconds, and the later ones
        // 0.4.
        void Update() override { AttackAfter((isFirst ? kInitialDelay : 0) + machine.Pause()); }
    };

    void TurnRemains(SceneObject& remains) const override {
        // The stalk hangs under the plant's parent and not under the plant. World rotations are
        // used, so the remains match it whatever they hang under themselves.
        if (const Ref<SceneObject> stalk = Object().Parent()->FindChild("Base_01"))
            remains.SetWorldRotation(stalk->WorldRotation());
    }
};
COMPONENT(BossSundew02StateMachine)
