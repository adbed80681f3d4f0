/*
 * Runs a boss that changes place by teleporting and otherwise attacks from where it stands. The
 * pause state chooses by the hero's distance and by two counters that a teleport fills up again.
 * An attack raises `isInAction`, and its effect lowers it: an animation event for the spit and the
 * spikes, the blow itself for the strike, the end of the animation for the teleport. The pause
 * does not choose while the flag is up.
 */
#include "bosses/boss_state_machine_2.h"
#include "bosses/teleport_points.h"
#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "common/parts/effects.h"
#include "common/parts/forwarders.h"
#include "enemies/parts/flippable_object.h"
#include "enemies/shooters/shooting_object.h"
#include "engine/physics/collider.h"
#include "engine/random.h"
#include "hero/platformer_character_2d.h"

// Never walks. It spits, raises spikes near a hero and strikes one who comes close, and after a few attacks it
// teleports. Its points are the objects beside it whose names contain "TeleportPoint_".
class BossAlienMutantStateMachine : public BossStateMachine2, public IAnimationEventListener {
    static constexpr float kStrikesWithin = 5; // units
    static constexpr int kStrikeDamage = 20;
    static constexpr float kStrikePush = 20;   // units a second
    static constexpr int kRaisesSpikes = 30;   // percent
    static constexpr float kGoneAfter = 0.25f; // seconds into a teleport
    static constexpr float kBackAfter = 0.6f;  // of the animation in which it comes out

public:
    Ref<Firearm> firearm;
    Ref<Animator> headAnimator;
    Ref<SceneObject> spikesPrefab;
    FIELDS(firearm, headAnimator, spikesPrefab)
    NEEDS("animator parameters: Shoot Spawn AttackClose Teleport", "animator states: Teleport_Inside Teleport_Out Idle",
          "headAnimator parameters: Shoot Spawn", "headAnimator states: Idle", "headAnimator events: Shoot Spawn")

    std::vector<Ref<SceneObject>> teleportPoints;
    bool isInAction = false;
    int lastTeleportPointIndex = 0, lastSpawnPointIndex = 0;

    void Start() override {
        AddTwice<StateInactive>(*this);
        AddTwice<StateShooting>(*this, "Shoot");
        AddTwice<StateTeleporting>(*this);
        AddTwice<StateAttackClose>(*this);
        AddTwice<StateSpawning>(*this, "Spawn");
        stateInactive = &typeid(StateInactive);
        BossStateMachine2::Start();
        teleportPoints = TeleportPointsBeside(Object());
        Effects::Prepare(spikesPrefab, 2);
    }

    void Update() override {
        BossStateMachine2::Update();
        FaceTarget();
        ShootingObject::HeadRotation(head, player->Object());
    }

    void ReceiveEvent(const std::string& eventName) override {
        // An animation may still send its event after the boss has died, and a dead boss must not
        // fire or raise spikes.
        if (damageableObject->isDead) return;
        // The animation sets the moment of the shot. The event also has to arrive for the attack
        // to end, since AnimatedAttack waits until `isInAction` is down.
        if (eventName == "Shoot") {
            ShootAtTarget(*firearm);
            isInAction = false;
        } else if (eventName == "Spawn") {
            lastSpawnPointIndex = ClosestPointIndex();
            Effects::Show(spikesPrefab, PlaceOf(lastSpawnPointIndex));
            isInAction = false;
        }
    }

    // Spikes and teleport share this search, so a change here moves both.
    int ClosestPointIndex() const { return int(NextTeleportPoint(teleportPoints, TargetCenter(), Position())); }

private:
    struct StateInactive : StateOf<BossAlienMutantStateMachine> {
        using StateOf::StateOf;
        int shootingTimer = 4, spawningTimer = 1; // attacks until the next teleport, and how many may be spikes

        void OnEnter(State* previousState) override {
            // Strikes at close range count as attacks too. After a teleport the count is set to 2
            // or 3, and the pause that follows the last of these attacks finds it at 0 and
            // teleports, unless the hero is close enough to strike.
            --shootingTimer;
            if (!dynamic_cast<StateTeleporting*>(previousState)) return;
            shootingTimer = Random(2, 4);
            spawningTimer = 1;
        }
        void Update() override {
            if (!Decides() || machine.isInAction) return;
            const float distance = (machine.TargetCenter() - machine.damageableObject->EffectPoint()).Length();
            // The pause is 0.1 seconds at a Calm of 0 and 0.3 at a Calm of 1. A strike does not
            // wait for it.
            const bool hasPaused = machine.TimeInActiveState() > 0.1f + 0.2f * machine.Calm();
            if (distance <= kStrikesWithin)
                machine.Choose<StateAttackClose>();
            else if (hasPaused)
                ChooseAttackFromAfar();
        }
        void ChooseAttackFromAfar() {
            // Strikes take precedence over a due teleport and go on lowering the count, so it can
            // be negative here.
            if (shootingTimer < 1) return machine.Choose<StateTeleporting>();
            // One use of the spikes is allowed between teleports. Once it is spent, nothing is
            // drawn and the boss spits.
            const bool raisesSpikes = spawningTimer >= 1 && Random(0, 100) < kRaisesSpikes;
            if (!raisesSpikes) return machine.Choose<StateShooting>();
            --spawningTimer;
            machine.Choose<StateSpawning>();
        }
    };

    // An attack that an event of the head's animation carries out.
    struct AnimatedAttack : StateOf<BossAlienMutantStateMachine> {
        AnimatedAttack(BossAlienMutantStateMachine& boss, AnimatorName name) : StateOf(boss), trigger(name) {}
        AnimatorName trigger;

        void OnEnter(State*) override {
            machine.headAnimator->SetTrigger(trigger);
            machine.animator->SetTrigger(trigger);
            machine.isInAction = true;
        }
        void Update() override {
            // Both tests are needed: the head is still in Idle just after the trigger is set, and
            // the event comes before the animation is over.
            if (!machine.isInAction && machine.headAnimator->IsIn("Idle")) Shift<StateInactive>();
        }
    };
    // This and StateSpawning behave alike but are separate types, because states are chosen by
    // type.
    struct StateShooting : AnimatedAttack {
        using AnimatedAttack::AnimatedAttack;
    };
    struct StateSpawning : AnimatedAttack {
        using AnimatedAttack::AnimatedAttack;
    };

    struct StateAttackClose : StateOf<BossAlienMutantStateMachine> {
        using StateOf::StateOf;

        void OnEnter(State*) override {
            machine.animator->SetTrigger("AttackClose");
            machine.isInAction = true;
        }
        void Update() override {
            // Strike lowers the flag at once, so the blow lands a single time, in the first update
            // of the state.
            if (machine.isInAction) Strike();
            // At a Pace of 1 the state lasts half a second, at 2 a quarter.
            if (After(0.5f / Pace())) Shift<StateInactive>();
        }

        void Strike() const {
            machine.isInAction = false;
            // The direction has length 1, so the push is equally strong at whatever distance the
            // hero stands.
            const Vec2 away = (machine.TargetCenter() - machine.head->Position()).Unit();
            machine.player->DamagePlayer(kStrikeDamage, away * kStrikePush, machine.damageableObject->damageInfo);
        }
    };

    struct StateTeleporting : StateOf<BossAlienMutantStateMachine> {
        using StateOf::StateOf;
        bool hasHidden = false; // it has moved to its new point

        void OnEnter(State*) override {
            machine.animator->SetBool("Teleport", true);
            machine.animator->speed = 1 + 0.4f * machine.GetDangerFactor();
            machine.isInAction = true;
            hasHidden = false;
        }
        void Update() override {
            const Animator& body = *machine.animator;
            // The body can stay in this animation for several frames, and without `hasHidden` the
            // boss would look for a new point in each of them.
            if (body.IsIn("Teleport_Inside") && !hasHidden) Move();
            const bool isOut = body.IsIn("Teleport_Out") && !body.InTransition() && body.StateTime() > kBackAfter;
            // The body is in Idle before the teleport animation starts as well, so Idle means the
            // end only once the boss has moved.
            const bool isOver = hasHidden && body.IsIn("Idle");
            // It can be hit for the first 0.25 seconds at a Pace of 1, then not until 60 percent
            // of the way through coming out. `isOver` makes sure that the collider is on when the
            // state ends.
            SetHittable(!After(kGoneAfter / Pace()) || isOut || isOver);
            if (!isOver) return;
            machine.isInAction = false;
            Shift<StateInactive>();
        }
        void OnLeave(State*) override {
            // Move also clears the Teleport flag, without which the body would not be told to come
            // out again.
            if (!hasHidden) Move(); // a client was called away early
            SetHittable(true);
        }

        void Move() {
            hasHidden = true;
            machine.lastTeleportPointIndex = machine.ClosestPointIndex();
            machine.SetPosition(machine.PlaceOf(machine.lastTeleportPointIndex));
            machine.FaceTarget();
            machine.animator->SetBool("Teleport", false);
        }
        void SetHittable(bool is) const { machine.damageableObject->GetComponent<Collider>()->SetEnabled(is); }
    };

    Vec3 PlaceOf(int point) const { return teleportPoints.at(size_t(point))->Position(); }
    void FaceTarget() const { GetComponent<FlippableObject>()->FlipToPlayer(player); }
};
COMPONENT(BossAlienMutantStateMachine)
