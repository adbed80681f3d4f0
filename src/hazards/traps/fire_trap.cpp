/*
 * Runs the trap as a ring of three states that work on its animator, particles and damage parts
 * through `machine`. Rest and fire end by the clock, while the warning ends when the animator
 * arrives in its burning state, so damage begins in step with the picture. The collider and the
 * hero trigger switch together, and only the burning state turns them on.
 */
#include "core/game_master.h"
#include "enemies/state_machine_component.h"
#include "engine/animation/animator.h"
#include "engine/physics/collider.h"
#include "engine/render/particle_system.h"
#include "hazards/check_player_trigger.h"

// A vent that rests, warns and burns, over and over. Its animator says how long the warning lasts.
class FireTrap : public StateMachineComponent {
public:
    Ref<Animator> animator;
    Ref<CheckPlayerTrigger> checkPlayerTrigger;
    Ref<Collider> collider2D;
    Ref<ParticleSystem> particlesWarning; // optional
    std::vector<Ref<ParticleSystem>> particlesFire;
    float activeTime = 0, idleTime = 0; // seconds; only the rest is shorter at a higher danger
    FIELDS(animator, checkPlayerTrigger, collider2D, particlesWarning, particlesFire, activeTime, idleTime)
    NEEDS("animator parameters: Fire")

    void DamageCollider(bool enabled) {
        if (!enabled) checkPlayerTrigger->Forget();
        checkPlayerTrigger->SetEnabled(enabled);
        collider2D->SetEnabled(enabled);
    }

    // The states are added and everything harmful is switched off before the base class starts, so
    // nothing burns ahead of StateActive.
    void Start() override {
        Add<StateDisabled>(*this);
        Add<StateWarning>(*this);
        Add<StateActive>(*this);
        DamageCollider(false);
        if (particlesWarning) particlesWarning->Stop();
        for (const Ref<ParticleSystem>& fire : particlesFire) fire->Stop();
        StateMachineComponent::Start();
        animator->keepState = true;
    }

    // The flames went out as the heroes left the room.
    void Enabled() override {
        // Coming back doesn't enter the state again, so its OnEnter won't relight the flames. In
        // any other state, or with none yet, the cast gives null and the vent stays dark.
        if (dynamic_cast<StateActive*>(CurrentState())) ShowFire();
    }

private:
    void ShowFire() const {
        for (const Ref<ParticleSystem>& fire : particlesFire) fire->Play();
    }

    struct StateDisabled : StateOf<FireTrap> {
        using StateOf::StateOf;
        void OnEnter(State*) override {
            machine.animator->SetBool("Fire", false);
            machine.DamageCollider(false);
        }
        void Update() override {
            // With an idleTime of 3 and a danger of 1.5 the rest takes 2 seconds.
            if (After(machine.idleTime / GameMaster::EnemiesGlobalDangerFactor)) Shift<StateWarning>();
        }
    };

    struct StateWarning : StateOf<FireTrap> {
        using StateOf::StateOf;
        AnimatorName animatorStateName;

        void OnEnter(State*) override {
            // "Fire" is both a parameter and, in some animators, a state. Those without that state
            // are watched for "Action" instead.
            animatorStateName = machine.animator->HasState("Fire") ? "Fire" : "Action";
            if (machine.particlesWarning) machine.particlesWarning->Play();
            machine.animator->SetBool("Fire", true);
        }
        void Update() override {
            // The collider is still off here, so a hero has until this transition to step aside.
            if (machine.animator->IsIn(animatorStateName)) Shift<StateActive>();
        }
    };

    struct StateActive : StateOf<FireTrap> {
        using StateOf::StateOf;
        void OnEnter(State*) override {
            machine.ShowFire();
            machine.DamageCollider(true);
        }
        void Update() override {
            if (After(machine.activeTime)) Shift<StateDisabled>();
        }
    };
};
COMPONENT(FireTrap)
