/*
 * Runs a boss that alternates between a pause and a single shot, with one healing phase in
 * between. The shot comes from an animation event: StateShooting sets off the animation,
 * ReceiveEvent fires and sets hasShot, and the state waits for that flag before it ends. Below the
 * health limit the pause leads to StateRegenerating, which lasts until the crystals are gone and
 * sets crystalsDestroyed, so that it isn't chosen again. On leaving, it starts a routine that
 * later switches on the pendant's shooter, which fires independently of the states.
 */
#include "bosses/jungle/main_boss.h"
#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "common/parts/forwarders.h"
#include "enemies/parts/auto_healing_damagable_object_coroutine.h"
#include "enemies/shooters/auto_shooting_coroutine.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/physics/collider.h"
#include "engine/render/particle_system.h"
#include "ui/hud/health_bar.h"

// Stays in place and spits at the hero. When she is nearly beaten she calls down crystals, which heal her until they
// are destroyed; after that her pendant fires too.
class W01BossMain02 : public MainBossStateMachine, public IAnimationEventListener {
    static constexpr float kCrystalsBelow = 0.3f;                        // of her health
    static constexpr float kPendantBreaksAfter = 1, kPendantWait = 0.5f; // seconds

public:
    Ref<Animator> headAnimator, pendantAnimator;
    std::vector<Ref<Animator>> handsAnimators; // one for each crystal, in the same order
    std::vector<Ref<ParticleSystem>> handsParticles;
    Ref<Firearm> jawFirearm;
    Ref<SceneObject> pendantGameObject;
    std::vector<Ref<SceneObject>> crystalsGameObjects; // inactive until she calls them
    FIELDS(headAnimator, pendantAnimator, handsAnimators, handsParticles, jawFirearm, pendantGameObject,
           crystalsGameObjects)
    NEEDS("animator parameters: Attack_01 Regen Dead", "animator events: Shoot", "headAnimator states: Idle",
          "headAnimator parameters: Attack_02 Regen Dead", "pendantAnimator parameters: Destroy",
          "handsAnimators states: Idle", "handsAnimators parameters: Regen Dead",
          "crystalsGameObjects states: CrashIdle", "crystalsGameObjects parameters: Show")

    void Start() override {
        Add<StateInactive>(*this);
        Add<StateShooting>(*this);
        Add<StateRegenerating>(*this);
        MainBossStateMachine::Start();
        ToggleParticles(false);
    }

    void ReceiveEvent(const std::string& eventName) override {
        if (eventName != "Shoot") return;
        // Aimed at the moment of the shot, since nothing else in this class aims the jaw.
        MainBoss::AimLate(*this, *jawFirearm);
        jawFirearm->InitShoot();
        hasShot = true;
    }

    void OnKill() override {
        // Covers a death after the pendant has begun to fire. A death during the wait before that
        // is caught by the check at the end of DelayedPendantShooting.
        if (const Ref<AutoShootingCoroutine> shooter = PendantShooter()) {
            shooter->StopRoutines();
            shooter->SetEnabled(false);
        }
        MainBossStateMachine::OnKill();
        for (const Ref<Animator>& part : {animator, headAnimator}) part->SetTrigger("Dead");
        for (const Ref<Animator>& hand : handsAnimators) hand->SetTrigger("Dead");
        ToggleParticles(false);
    }

    // The crystals count although they are still inactive.
    std::vector<Ref<SyncedObject>> SyncedParts() const override { return SyncedIn(crystalsGameObjects); }

private:
    struct StateInactive : StateOf<W01BossMain02> {
        using StateOf::StateOf;
        void Update() override {
            machine.HeadRotation();
            // Doesn't wait for the pause to end, so the crystals come as soon as she is back here
            // with less than 30% of her health. Where Decides() is false, only the pause counts.
            if (Decides() && machine.HealthShare() < kCrystalsBelow && !machine.crystalsDestroyed)
                machine.Choose<StateRegenerating>();
            else if (MainBoss::HasPaused(machine))
                machine.Choose<StateShooting>();
        }
    };

    // Waits for the animation, whose event fires one shot.
    struct StateShooting : StateOf<W01BossMain02> {
        using StateOf::StateOf;
        void OnEnter(State*) override {
            // Cleared before the trigger, so that the event of an earlier attack can't end this
            // one.
            machine.hasShot = false;
            // A Slowness of 1 gives 42 * 0.8 = 33.6, cut to 33; a Slowness of 0.5 gives 46 * 0.8 =
            // 36.8, cut to 36.
            machine.jawFirearm->minSpeed = machine.jawFirearm->maxSpeed = int((4 / machine.Slowness() + 38) * 0.8f);
            machine.animator->SetTrigger("Attack_01");
            machine.headAnimator->SetTrigger("Attack_02");
            machine.attackEvent->Play();
        }
        void Update() override {
            machine.HeadRotation();
            // The head may still be in Idle when the state begins, so the shot must have come
            // first.
            if (machine.hasShot && machine.headAnimator->IsIn("Idle")) Shift<StateInactive>();
        }
    };

    // The boss can't be hit while a crystal stands.
    struct StateRegenerating : StateOf<W01BossMain02> {
        using StateOf::StateOf;
        void OnEnter(State*) override {
            for (const Ref<SceneObject>& crystal : machine.crystalsGameObjects) {
                // An empty entry stands for a crystal that is gone.
                if (!crystal) continue;
                crystal->SetActive(true);
                // Healing is switched on at once, while the crystal's own shooter waits in
                // WatchCrystal until it has landed.
                crystal->GetComponent<AutoHealingDamagableObjectCoroutine>()->SetEnabled(true);
                crystal->GetComponentInChildren<Animator>()->SetTrigger("Show");
            }
            // SetRegenerating leaves the hands out, because each of them goes down with its own
            // crystal and not at the end of the phase.
            for (const Ref<Animator>& hand : machine.handsAnimators) hand->SetBool("Regen", true);
            machine.SetRegenerating(true);
        }
        void Update() override {
            machine.HeadRotationToStartPosition();
            // Runs before the check below, so that the hand of the last crystal is also told to
            // sink before the state ends. With an empty list the check is true at once, and the
            // phase ends in its first update.
            for (size_t i = 0; i < machine.crystalsGameObjects.size(); ++i) machine.WatchCrystal(i);
            machine.crystalsDestroyed =
                std::ranges::all_of(machine.crystalsGameObjects, [](const auto& crystal) { return !crystal; });
            if (machine.crystalsDestroyed) Shift<StateInactive>();
        }
        // The pendant starts here, because a client that lags may skip the pause that follows.
        void OnLeave(State*) override {
            // Started on the boss and not tied to this state, as it goes on through the pauses and
            // shots that follow.
            machine.StartRoutine(machine.DelayedPendantShooting());
            machine.SetRegenerating(false);
            // The boss may have no health bar.
            if (const Ref<HealthBar> bar = machine.damageableObject->healthBar) bar->HealthRegen(false);
        }
    };

    // Used with true on entering and false on leaving, so whatever is switched here must be undone
    // by the opposite value. The collider is off exactly while she is invulnerable.
    void SetRegenerating(bool value) const {
        damageableObject->isInvulnerable = value;
        GetComponent<Collider>()->SetEnabled(!value);
        for (const Ref<Animator>& part : {animator, headAnimator}) part->SetBool("Regen", value);
        ToggleParticles(value);
    }

    // A crystal fires once it has crashed into the ground. When it is gone, its hand sinks.
    void WatchCrystal(size_t index) const {
        // Relies on hands and particles having an entry for each crystal: at() throws if one of
        // these lists is shorter.
        if (const Ref<SceneObject>& crystal = crystalsGameObjects[index]) {
            // Enables the shooter again in each frame that the crystal spends in this state, so
            // code that turns it off elsewhere would be overruled.
            if (crystal->GetComponentInChildren<Animator>()->IsIn("CrashIdle"))
                crystal->GetComponent<AutoShootingCoroutine>()->SetEnabled(true);
        } else if (!handsAnimators.at(index)->IsIn("Idle")) {
            // Repeated until the hand has reached Idle; after that the hand is left alone.
            handsAnimators[index]->SetBool("Regen", false);
            ShowParticles(handsParticles.at(index)->Object(), false);
        }
    }

    static void ShowParticles(SceneObject& particles, bool value) {
        particles.SetActive(value);
        // The first child goes off whether the particles are shown or hidden. Objects without
        // children skip this.
        if (particles.ChildCount() > 0) particles.Child(0)->SetActive(false);
    }

    void ToggleParticles(bool value) const {
        for (const Ref<ParticleSystem>& hand : handsParticles) ShowParticles(hand->Object(), value);
    }

    Ref<AutoShootingCoroutine> PendantShooter() const {
        return pendantGameObject->GetComponent<AutoShootingCoroutine>();
    }

    // Shoots from the pendant after a wait, in which the boss may die.
    Routine DelayedPendantShooting() {
        // With both waits, the pendant fires 1.5 seconds after the healing phase has ended.
        co_await Seconds(kPendantBreaksAfter);
        pendantAnimator->SetTrigger("Destroy");
        co_await Seconds(kPendantWait);
        // Read after the waits, because she can be hit again by then and may have died since the
        // routine began.
        if (!damageableObject->isDead) PendantShooter()->SetEnabled(true);
    }

    bool crystalsDestroyed = false, hasShot = false;
};
COMPONENT(W01BossMain02)
